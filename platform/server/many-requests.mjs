// Sends one request many times at once, from a thread of its own: what that costs holds up no answer of the
// service in the test's thread. Hands on each status as it comes.

import { request } from 'node:http'
import { parentPort, workerData } from 'node:worker_threads'

const { address, options, body, count } = workerData
for (let sent = 0; sent < count; sent += 1)
  request(address, options, (answer) => {
    answer.resume().on('end', () => parentPort?.postMessage(answer.statusCode))
  }).end(body)
