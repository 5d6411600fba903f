/*
 * Writes a Chromium trace of one viewer load to the file named second on the command line. An
 * untraced load goes first, so browser start-up work stays out of the trace.
 */
import { site, launch, first } from './rig.mjs'
import fs from 'node:fs'
const [folder, out] = process.argv.slice(2)
const s = await site(folder), b = await launch()
await first(b, s)
await b.startTracing(null, { path: out, categories: ['gpu','disabled-by-default-gpu.service','disabled-by-default-gpu.decoder','devtools.timeline','v8.execute','disabled-by-default-v8.cpu_profiler','loading','blink.user_timing','gpu.angle','disabled-by-default-gpu.device','toplevel','blink.user_timing'] })
// got is the long list of requests, so it is left out of the printout.
console.log(await first(b, s).then(({got, ...r}) => r))
await b.stopTracing()
await b.close(); process.exit(0)
