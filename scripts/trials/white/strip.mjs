// Puts the pictures of cards.mjs into one strip, in the order of the table; the track of two rails comes last.
import sharp from 'sharp'
const cut = (file, n) => sharp(file).extract({ left: 0, top: 110 * n, width: 330, height: 110 }).png().toBuffer()
const a = await Promise.all(Array.from({ length: 10 }, (_, n) => cut('/tmp/white/cards-a.png', n)))
const track = await cut('/tmp/white/cards-b.png', 0)
const strip = [...a.slice(0, 7), track, a[7], a[8], a[9]]
const { size } = await sharp({ create: { width: 330 * 11, height: 110, channels: 3, background: '#000' } }).composite(strip.map((input, n) => ({ input, left: 330 * n, top: 0 }))).jpeg({ quality: Number(process.argv[3] ?? 72), progressive: true, mozjpeg: true }).toFile(process.argv[2])
console.log(size)
