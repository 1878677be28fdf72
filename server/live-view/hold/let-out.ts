import type { Desk } from '../desks'
import { stays } from '../gate/announced'
import { data, type Out, type Waiting } from '../gate/what-has-left'
import { headersOf, isForPage, isLedOnAtHome, type Paused } from './paused-request'
import { isTheirs, order, remember, type Traffic } from './traffic'

/** Who has asked for something. `by` is the address whose answer has led there, if any. */
export interface Asker {
  desk: Desk | undefined
  from: 'page' | 'window' | 'worker'
  by?: string | undefined
}

/** What the gate may do with a request: let it out, answer in the place of its site, or drop it. */
export function waitingFor(traffic: Traffic, paused: Paused, { desk, from, by }: Asker): Waiting {
  const { nobody, frames, done, announced, out } = traffic
  const { frameId, networkId = '', request, resourceType } = paused
  const { method, url, headers, postData = '' } = request
  const { gate, address = '' } = desk ? { gate: desk.gate, address: desk.page.url() } : { gate: nobody }
  const asker = frames.get(frameId)
  const isNext = resourceType === 'Document' && (asker ? asker.mainFrame === frameId : from === 'window')
  const drop = () => dropRequest(traffic, paused, from)
  return {
    async letOut(one) {
      const next = { url, method, body: postData, headers, out: one, by, isWindow: !asker }
      if (isNext && (await (asker ?? desk)?.handOver(next))) {
        drop()
        return true
      }
      const isAgreedTo = isNext && isTheirs(traffic, desk) && method === 'GET' && (one?.isDeed || gate.isAgreedTo())
      if (isAgreedTo) done.note(url, address)
      const again = announced.lead(request, networkId, one)
      if (again) return order(traffic, paused, 'fulfillRequest', again)
      const isOut = await goOn(traffic, paused, one)
      if (!isOut) out.delete(networkId)
      else if (resourceType === 'Document' && frameId === desk?.mainFrame) gate.part()
      return isOut
    },
    answerWith: (answer) => void order(traffic, paused, 'fulfillRequest', answer),
    drop,
  }
}

/** Ended in this way, a request leaves the page as it is. In any other way the browser would show its own page about a failure. */
function dropRequest(traffic: Traffic, paused: Paused, from: Asker['from']): void {
  const isPage = isForPage(paused)
  const done =
    isPage && paused.resourceType !== 'Document'
      ? order(traffic, paused, 'fulfillRequest', { responseCode: 204 })
      : order(traffic, paused, 'failRequest', { errorReason: 'Aborted' })
  if (from !== 'window' || !isPage) return
  const targetId = paused.frameId
  void done.then(() => traffic.session.send('Target.closeTarget', { targetId })).catch(() => undefined)
}

/** It leaves, and `one` hears what its site answers. */
export function goOn(traffic: Traffic, paused: Paused, one: Out | undefined): Promise<boolean> {
  const { out, sentTo, heard } = traffic
  const { networkId = '', request } = paused
  if (one) out.set(networkId, one)
  if (networkId) remember(sentTo, networkId, request.url)
  if (request.method === 'GET') heard.note(request.url)
  const interceptResponse = one !== undefined || stays(request)
  return order(traffic, paused, 'continueRequest', { interceptResponse, ...headersOf(paused) })
}

/** Whoever has let it out hears what its site has answered, before the page does. */
export async function takeAnswer(traffic: Traffic, paused: Paused): Promise<void> {
  const { out, announced } = traffic
  const { networkId = '' } = paused
  const sent = out.get(networkId)
  const isOver = announced.isLedNowhere(paused)
  if (sent && (isOver || !isLedOnAtHome(paused))) {
    out.delete(networkId)
    await hearAnswer(traffic, sent, paused)
  }
  void order(traffic, paused, 'continueRequest')
}

async function hearAnswer({ session }: Traffic, one: Out, paused: Paused): Promise<void> {
  const { requestId, responseHeaders: headers = [], responseStatusCode } = paused
  if (responseStatusCode === undefined) return one.fail()
  const type = headers.find(({ name }) => /^content-type$/i.test(name))?.value ?? ''
  // Only these are read whole. Others may come bit by bit, and the page has to get them so.
  const given = /json|xml|^image\/|pdf|text\/(?!event)/.test(type)
    ? await session.send('Fetch.getResponseBody', { requestId }).catch(() => null)
    : null
  const body = Buffer.from(given?.body ?? '', given?.base64Encoded ? 'base64' : 'utf8')
  one.hear(responseStatusCode, data.test(type) ? body.toString() : '')
  // The body that is passed on is unpacked already, so what tells how it was packed is left out.
  const responseHeaders = headers.filter(({ name }) => !/^content-(?:encoding|length)$/i.test(name))
  one.answer({ responseHeaders, body: body.toString('base64') })
}
