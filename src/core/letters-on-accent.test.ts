/*
 * Checks that values other than a six-digit hex colour yield no style properties.
 */
import { expect, test } from 'vitest'
import { lettersOnAccent } from './letters-on-accent.ts'

test.each([undefined, 7, 'red', '#abc'])(
  'letters on a company colour that says nothing (%j) are left to the styles',
  (color) => {
    expect(lettersOnAccent(color)).toEqual({})
  },
)
