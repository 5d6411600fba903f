import { expect, test } from 'vitest'
import { findSolution } from './ceiling-look.ts'

test.each([
  ['Чёрный глянец', '', 'glossy'],
  ['Чёрный потолок', 'Глянцевое полотно, 12 спотов', 'glossy'],
  ['Сатин', 'Почти как матовый, но с мягким блеском', 'satin'],
  ['Белый потолок', 'Глянцевый или матовый, как решит клиент', 'matte'],
  ['Световые линии', '', 'matte'],
] as const)('a company\'s "%s. %s" is %s', (name, description, finish) => {
  const own = { id: 'own', name, description, aiInstruction: '' }
  expect(findSolution('own', [own])?.look.finish).toBe(finish)
})
