// Decides where a long document is cut into pages. Positions are layout pixels from its top.

export interface Span {
  top: number
  bottom: number
}

export interface TableSpan {
  headerTop: number
  headerBottom: number
  /** Top of the first row below the header. */
  bodyTop: number
  bottom: number
}

export interface PageSpan extends Span {
  /** The table that goes on here, whose header is repeated. */
  header: TableSpan | null
}

/** So much may a document's height, raised to the next half pixel, reach beyond its last block. */
const ROUNDING = 0.5

export const UNPREPARED = 'Содержимое сметы не удалось подготовить для PDF.'

interface LongDocument {
  height: number
  /** What fits on one page. */
  capacity: number
  /** Spans that no page break may cut. */
  blocks: Span[]
  tables: TableSpan[]
}

export function cutPages({ height, capacity, blocks, tables }: LongDocument): PageSpan[] {
  if (!(height > 0) || !(capacity >= 1) || !Number.isFinite(height + capacity))
    throw new Error(UNPREPARED)
  const pages: PageSpan[] = []
  for (let top = 0; height - top > ROUNDING; ) {
    const header = tables.find((table) => isContinued(table, top, capacity)) ?? null
    const room = capacity - (header ? header.headerBottom - header.headerTop : 0)
    const bottom = wholeBlocksEnd(blocks, top, Math.min(height, top + Math.floor(room * 2) / 2))
    pages.push({ top, bottom, header })
    top = bottom
  }
  return pages
}

/** Blocks may overlap: what moves to the next page takes along what hangs on it. */
function wholeBlocksEnd(blocks: readonly Span[], top: number, end: number): number {
  // A block that begins at the top of a page and is taller than it can only be cut.
  const cut = blocks.filter((block) => block.top > top && block.top < end && block.bottom > end)
  return cut.length === 0
    ? end
    : wholeBlocksEnd(blocks, top, Math.min(...cut.map((block) => block.top)))
}

function isContinued(table: TableSpan, top: number, capacity: number) {
  const headerHeight = table.headerBottom - table.headerTop
  return table.bodyTop <= top && top < table.bottom && headerHeight < capacity / 2
}
