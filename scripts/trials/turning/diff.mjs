/*
 * Compares image files in pairs from the command line and prints the mean and largest channel
 * difference, and the share of samples that differ by more than 8. Pairs of unequal width are
 * reported and skipped.
 */
import { createRequire } from 'node:module'; const sharp = createRequire('/work/main/x.js')('sharp')
for (let i = 2; i < process.argv.length; i += 2) {
  const [a, b] = await Promise.all([process.argv[i], process.argv[i + 1]].map((f) => sharp(f).removeAlpha().raw().toBuffer({ resolveWithObject: true })))
  if (a.info.width !== b.info.width) { console.log('sizes', a.info.width, b.info.width); continue }
  let sum = 0, max = 0, over = 0
  // With alpha removed, k steps through colour samples and not pixels: 3 of 1200 samples over 8
  // give 0.25%.
  for (let k = 0; k < a.data.length; k++) { const d = Math.abs(a.data[k] - b.data[k]); sum += d; if (d > max) max = d; if (d > 8) over++ }
  console.log(process.argv[i].replace(/.*looks\//, ''), 'mean', (sum / a.data.length).toFixed(3), 'max', max, '>8:', (100 * over / a.data.length).toFixed(2) + '%')
}
