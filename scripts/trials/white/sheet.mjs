// node sheet.mjs OUT.png COLUMNS HEIGHT FILES… : side by side, in rows
import sharp from 'sharp'
const [out, columns, h, ...files] = process.argv.slice(2)
const parts = await Promise.all(files.map(async (f) => { const { data, info } = await sharp(f).resize({ height: Number(h) }).removeAlpha().png().toBuffer({ resolveWithObject: true }); return { data, w: info.width } }))
const rows = []
for (let i = 0; i < parts.length; i += Number(columns)) rows.push(parts.slice(i, i + Number(columns)))
const width = Math.max(...rows.map((r) => r.reduce((s, { w }) => s + w + 4, 0)))
const comp = rows.flatMap((r, y) => { let x = 0; return r.map(({ data, w }) => { const c = { input: data, left: x, top: y * (Number(h) + 4) }; x += w + 4; return c }) })
await sharp({ create: { width, height: rows.length * (Number(h) + 4), channels: 3, background: '#f0f' } }).composite(comp).png().toFile(out)
