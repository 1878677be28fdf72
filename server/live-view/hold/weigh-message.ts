import { unpack } from '#rules/pages/read-request'
import { textOf } from '#rules/text'
import type { Desk } from '../desks'
import type { Out } from '../gate/what-has-left'
import { lookIntoJar } from './cookie-jar'
import { inBytes } from './hold-sockets'
import { signed } from './signed'
import type { Traffic } from './traffic'
import { unpackedBody } from './unpacked-body'
import { gateFor } from './whose-request'

/** As a page or a worker has told it, which may tell anything. */
export interface Said {
  url: unknown
  message: unknown
  protocols: unknown
  /** Of this question. */
  mark: unknown
}

/** Gives a sign for a yes. Without a message: whether the socket may be opened, which is as good as fetching its address. */
export async function mayBeSaid(
  traffic: Traffic,
  desk: Desk | undefined,
  { url, message, protocols, mark }: Said,
): Promise<string> {
  const { heard, sockets } = traffic
  const isOpening = typeof message !== 'string'
  const address = textOf(url).replace(/^ws/, 'http')
  if (isOpening && desk?.isWatched && desk.pressedAt > 0) await lookIntoJar(traffic, desk, address)
  const besides: Record<string, string> = protocols ? { protocols: textOf(protocols) } : {}
  const sent = unpack('socket', isOpening ? 'GET' : 'SEND', address, textIn(textOf(message)), besides)
  const it = { ...sent, news: heard.newIn(sent), ...(isOpening && { cookies: heard.cookiesFor(address) }) }
  const may = await new Promise<boolean>((answer) => {
    const letOut = async (one?: Out) => {
      one?.hear(0)
      answer(true)
      return true
    }
    gateFor(traffic, desk, it).weigh(it, { letOut, drop: () => answer(false) })
  })
  if (may && isOpening) sockets.expect(address, desk)
  return signed(may, mark, url, message, protocols)
}

/** What is said over a socket may be packed, too. */
function textIn(message: string): string {
  if (!message.startsWith(inBytes)) return message
  const bytes = message.slice(inBytes.length)
  return unpackedBody({ postData: Buffer.from(bytes, 'base64').toString(), postDataEntries: [{ bytes }] })
}
