/*
 * Offers the connecting of a server for pictures and one for videos, under the same routes and
 * rules. What was typed becomes a maker for trial, and empty orders find out whether it knows the
 * interface, takes the key and has the model. A null from the trial means that nothing speaks
 * against it.
 */
import type { ServerRefused } from '#rules/wire/model-routes'
import type { Capability } from '../relay/ground'
import { connectsServer, hasNoModel, refuse, refusesKey } from '../relay/models/connect-server'
import { type Maker, makerAt, modelsOf, orderNothing, route, things } from './maker'

/** Where a picture or a video is missing, a server that makes it is connected, and makes the next one. */
export const connectMaker: Capability = (relay, { pictures: { makers }, settings }) => {
  for (const kind of ['image', 'video'] as const) {
    const { one, field } = things[kind]
    const chosen = makers.chosen[kind]
    connectsServer(relay, settings, {
      ...{ path: `/makers/${kind}`, name: one, setting: `${field}_URL`, example: 'http://127.0.0.1:1234/v1' },
      ...{ chosen, route },
      tryOut: (server) => tryOut(makerAt(kind, server)),
      // Asks the maker now in use, not one on trial; without one the list is empty.
      async offered() {
        const maker = makers.of(kind)
        return maker ? modelsOf(maker) : []
      },
    })
  }
}

/** A server that doesn't know the interface has no such place. */
async function tryOut(maker: Maker): Promise<ServerRefused | null> {
  const { kind, url, model, isOwn } = maker
  const { one, many } = things[kind]
  const { origin } = new URL(url)
  const places = { image: ['/images/generations'], video: ['/videos', `${origin}/video`, `${origin}/sdcpp/v1/vid_gen`] }
  let isThere = false
  for (const place of isOwn ? places[kind] : places[kind].slice(0, 1)) {
    const { status, headers: said } = await orderNothing(maker, place)
    // Ends the trial even if an earlier place was found, since the key would fail there too or at
    // the next order.
    if (status === 401 || status === 403) return refusesKey(maker)
    // Any other status counts, even 400, as an empty order can't succeed. A web page is no sign of
    // the interface, whatever its status.
    isThere ||= ![404, 405, 501].includes(status) && !/html/.test(said['content-type'] ?? '')
  }
  if (!isThere) return refuse('ADDRESS', `What answers at ${url} makes no ${many} in a way that Vexora knows.`)
  // A list that can't be had counts as empty, and then a typed model name is accepted unchecked.
  const models = await modelsOf(maker).catch((): string[] => [])
  if (model && models.length > 0 && !models.includes(model)) return hasNoModel(maker, models)
  return isOwn || model || models.length > 0 ? null : refuse('NAME', `Which model makes the ${one}? Name it.`)
}
