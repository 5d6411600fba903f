/*
 * Times two ways of unpacking the stored light into half-float RGBA arrays. Both run twice, in
 * turn, so that warming up does not favour one.
 */
import { DataUtils } from '/work/main/node_modules/three/build/three.module.js'
import { readFileSync } from 'node:fs'
const stored = JSON.parse(readFileSync('/work/main/src/scene/neutral-light.json'))
const half = DataUtils.toHalfFloat
/**
 * Every letter scales the light so far: "P" (80) keeps it, "Z" (90) multiplies it by exp(0.2),
 * about 1.22.
 */
const lightOf = (letters) => { let light = 1; return Array.from(letters, (l) => { const s = l.charCodeAt(0) - 80; light *= Math.exp(.002 * s * Math.abs(s)); return light }) }
const a = () => stored.environment.map((l) => new Uint16Array(lightOf(l).flatMap((x) => { const g = half(x); return [g, g, g, 15360] })))
/**
 * Fills with 15360, the half float for 1, so only the colours need writing and alpha is done.
 */
const b = () => stored.environment.map((l) => { const p = new Uint16Array(4 * l.length).fill(15360); lightOf(l).forEach((x, i) => p.fill(half(x), 4 * i, 4 * i + 3)); return p })
for (const f of [a, b, a, b]) { const t = performance.now(); f(); console.log(f.name, (performance.now() - t).toFixed(1)) }
