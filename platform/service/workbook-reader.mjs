// Reads a workbook on a thread of its own. A single cell far away from the others makes the library fill all
// rows and columns before it: a file of 4 KB would take all of the server's memory with it.

import { parentPort, workerData } from 'node:worker_threads'
import { readSheet } from 'read-excel-file/node'

const cells = await readSheet(Buffer.from(workerData.workbook), { trim: false })
parentPort?.postMessage(cells.slice(0, workerData.mostRows))
