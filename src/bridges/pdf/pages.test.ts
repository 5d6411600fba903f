/*
 * Checks cutPages against a table of cases, with pages that hold 100 pixels. Each row gives a
 * document's height, its uncuttable blocks and its tables, then the expected bottom of every page
 * and how many pages repeat a header. A separate test expects unusable sizes to throw.
 */
import { expect, test } from 'vitest'
import { cutPages, type Span, type TableSpan } from './pages.ts'

const table = { headerTop: 10, headerBottom: 20, bodyTop: 20, bottom: 220 }
const rows = Array.from({ length: 10 }, (_, row) => ({ top: 20 + row * 20, bottom: 40 + row * 20 }))
/**
 * Header and first row as one block, the way measureLayout reports them, so no break can part
 * them.
 */
const firstRow = { top: 10, bottom: 40 }

const cases: [
  what: string,
  height: number,
  Span[],
  TableSpan[],
  cuts: number[],
  headers: number,
][] = [
  ['a short document is one page', 60, [], [], [60], 0],
  ['a block that ends a page leaves no empty one', 100.5, [{ top: 90, bottom: 100 }], [], [100], 0],
  ['a block moves to the next page whole', 150, [{ top: 90, bottom: 120 }], [], [90, 150], 0],
  [
    'a block taller than a page is moved once, then cut',
    250,
    [{ top: 30, bottom: 230 }],
    [],
    [30, 130, 230, 250],
    0,
  ],
  [
    'a table breaks between rows under its own header',
    220,
    [...rows, firstRow],
    [table],
    [100, 180, 220],
    2,
  ],
  [
    'a total takes the last row along, and that what stands right before it',
    110,
    [
      { top: 95, bottom: 110 },
      { top: 85, bottom: 100 },
      { top: 70, bottom: 90 },
    ],
    [],
    [70, 110],
    0,
  ],
  [
    'a header is never left alone',
    130,
    [
      { top: 85, bottom: 110 },
      { top: 95, bottom: 110 },
    ],
    [],
    [85, 130],
    0,
  ],
  [
    'a header of half a page is not repeated',
    220,
    [],
    [{ ...table, headerTop: -40 }],
    [100, 200, 220],
    0,
  ],
]
for (const [what, height, blocks, tables, cuts, headers] of cases)
  test(what, () => {
    const pages = cutPages({ height, capacity: 100, blocks, tables })
    // In the table case page two starts at 100 and has 90 left below the 10-pixel header; 190
    // would cut the row from 180 to 200, so it ends at 180.
    expect(pages.map((page) => page.bottom)).toEqual(cuts)
    expect(pages.filter((page) => page.header)).toHaveLength(headers)
  })

test('a document without a size is refused', () => {
  for (const [height, capacity] of [
    [0, 100],
    [Number.NaN, 100],
    [100, 0],
    [100, Number.POSITIVE_INFINITY],
  ] as const)
    expect(() => cutPages({ height, capacity, blocks: [], tables: [] })).toThrow('не удалось')
})
