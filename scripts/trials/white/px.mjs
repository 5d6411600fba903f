import sharp from 'sharp'
const [f, y0, x0, y1, x1, n = 24] = process.argv.slice(2)
const { data, info } = await sharp(f).removeAlpha().raw().toBuffer({ resolveWithObject: true })
console.log(info.width, info.height, Array.from({ length: +n }, (_, i) => { const t = i / (n - 1), x = Math.round(+x0 + (x1 - x0) * t), y = Math.round(+y0 + (y1 - y0) * t); return [...data.subarray(3 * (y * info.width + x), 3 * (y * info.width + x) + 3)].join('/') }).join(' '))
