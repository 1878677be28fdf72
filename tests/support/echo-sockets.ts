import { createHash } from 'node:crypto'
import type { Server } from 'node:http'
import type { Duplex } from 'node:stream'

/**
 * Sends back what pages say over a socket. Short texts alone, each in a frame of its own. Hears of each that is opened, too, and
 * gives what ends them all.
 */
export function echoSockets(
  server: Server,
  hear: (host: string, method: 'DIAL' | 'SAY' | 'HANGUP', text: string) => void,
): () => void {
  const open = new Set<Duplex>()
  server.on('upgrade', ({ headers, url = '' }, socket) => {
    const host = (headers.host ?? '').replace(/:\d+$/, '')
    hear(host, 'DIAL', url)
    open.add(socket)
    const accept = createHash('sha1')
      .update(`${headers['sec-websocket-key']}258EAFA5-E914-47DA-95CA-C5AB0DC85B11`)
      .digest('base64')
    const agreed = ['HTTP/1.1 101 Switching Protocols', 'Upgrade: websocket', 'Connection: Upgrade']
    socket.write([...agreed, `Sec-WebSocket-Accept: ${accept}`, '', ''].join('\r\n'))
    socket.on('error', () => undefined)
    socket.on('data', (data: Buffer) => {
      for (let at = 0; at + 6 <= data.length; ) {
        const size = data[at + 1]! & 127
        const isText = data[at] === 0x81
        if (data[at] === 0x88) hear(host, 'HANGUP', url)
        const said = data.subarray(at + 6, at + 6 + size).map((byte, place) => byte ^ data[at + 2 + (place % 4)]!)
        at += 6 + size
        if (!isText) continue
        hear(host, 'SAY', said.toString())
        socket.write(Buffer.concat([Buffer.from([0x81, size]), said]))
      }
    })
  })
  return () => {
    for (const socket of open) socket.destroy()
  }
}
