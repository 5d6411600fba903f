/*
 * Fills three's two rectangular area light tables and writes their float data as one JSON pair.
 */
import { RectAreaLightTexturesLib as L } from '/work/main/node_modules/three/examples/jsm/lights/RectAreaLightTexturesLib.js'
import { writeFileSync } from 'node:fs'
L.init(); writeFileSync('ltc.json', JSON.stringify([Array.from(L.LTC_FLOAT_1.image.data), Array.from(L.LTC_FLOAT_2.image.data)]))
