// A process of its own that sends a file while it makes it, as an agent does: the size in MB is the token, or the path.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { once } from 'node:events'
import { text } from 'node:stream/consumers'

const MEGABYTE = Buffer.alloc(1024 * 1024, 'a line of a server log\n')
const HEAD = '--bench\r\nContent-Disposition: form-data; name="file"\r\n\r\n'
const END = '\r\n--bench--\r\n'

const server = createServer(async (request, response) => {
  const isAgents = request.url === '/download'
  const megabytes = Number(isAgents ? JSON.parse(await text(request)).token : request.url!.slice(1))
  const wrapping = isAgents ? HEAD.length + END.length : 0
  response.writeHead(200, {
    'content-type': isAgents ? 'multipart/form-data; boundary=bench' : 'application/octet-stream',
    'content-length': megabytes * MEGABYTE.length + wrapping,
    'content-disposition': 'attachment',
  })
  if (isAgents) response.write(HEAD)
  for (let sent = 0; sent < megabytes; sent++) if (!response.write(MEGABYTE)) await once(response, 'drain')
  response.end(isAgents ? END : '')
})
server.listen(0, '127.0.0.1', () => console.log((server.address() as AddressInfo).port))
process.on('disconnect', () => process.exit())
