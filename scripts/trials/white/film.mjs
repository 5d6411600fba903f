const lin = (c) => c <= 0.04045 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4
const srgb = (c) => c <= 0.0031308 ? 12.92 * c : 1.055 * c ** (1 / 2.4) - 0.055
const mul = (m, v) => m.map((r) => r[0] * v[0] + r[1] * v[1] + r[2] * v[2])
const I = [[0.59719, 0.35458, 0.04823], [0.07600, 0.90834, 0.01566], [0.02840, 0.13383, 0.83777]]
const O = [[1.60475, -0.53108, -0.07367], [-0.10208, 1.10813, -0.00605], [-0.00327, -0.07276, 1.07602]]
export const film = (rgb, exposure = 1) => mul(O, mul(I, rgb.map((c) => c * exposure / 0.6)).map((v) => (v * (v + 0.0245786) - 0.000090537) / (v * (0.983729 * v + 0.4329510) + 0.238081))).map((c) => Math.round(255 * srgb(Math.min(1, Math.max(0, c)))))
export const hex = (h) => [1, 3, 5].map((i) => lin(parseInt(h.slice(i, i + 2), 16) / 255))
if (process.argv[1].endsWith('film.mjs')) {
  for (const h of ['#f6f4ee', '#ffffff', '#efe6d6', '#bcbcbc', '#808080', '#404040', '#c0392b', '#1f4e8c', '#2e7d32', '#f2c14e', '#8b5a2b', '#101010', '#d8b4c8'])
    console.log(h, parseInt(h.slice(1, 3), 16), parseInt(h.slice(3, 5), 16), parseInt(h.slice(5), 16), ...[0.57, 0.7, 0.8, 0.9, 1, 1.1, 1.3, 1.6].map((L) => `| ${L}: ${film(hex(h).map((c) => c * L)).join('/')}`))
}
