import { createRequire } from 'node:module'; const sharp = createRequire('/work/main/x.js')('sharp')
const [out, h, ...files] = process.argv.slice(2)
const H = Number(h)
const parts = await Promise.all(files.map(async (f) => { const b = await sharp(f).resize({ height: H }).removeAlpha().png().toBuffer(); const m = await sharp(b).metadata(); return { b, w: m.width } }))
let x = 0
const comp = parts.map(({ b, w }) => { const c = { input: b, left: x, top: 0 }; x += w + 4; return c })
await sharp({ create: { width: x, height: H, channels: 3, background: '#f0f' } }).composite(comp).png().toFile(out)
