import type { Context } from 'hono'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { ModelRefused, ModelsOffered } from '#rules/wire/model-routes'
import type { ConnectedMaker } from '#rules/wire/picture-routes'
import { isKey, typedKey } from '#rules/wire/typed'
import type { Surface } from '#studio/types'
import { isAtHome } from '../entry'
import { readJson } from '../relay/body'
import { plainAddress } from '../relay/legs'
import type { Capability } from '../relay/routes'
import { isListening, type Maker, makerAt, modelsOf, nameOf, orderNothing, things, withoutRoute } from './maker'

/** Whoever has started Vexora without a picture server connects one here, and it makes the next picture. */
export const connectMaker: Capability = (relay, { pictures: { makers }, settings }) => {
  const kindIn = (context: Context): Surface => (context.req.param('kind') === 'video' ? 'video' : 'image')
  const isSet = (kind: Surface) => settings.makers[kind]?.isSet === true

  const present = (context: Context): ConnectedMaker => {
    const kind = kindIn(context)
    const maker = makers.of(kind)
    const from = makers.isKept(kind) ? 'page' : maker ? 'environment' : 'nowhere'
    const { url = '', model: name = '', key } = maker ?? {}
    return { ok: true, from, url, name, hasKey: Boolean(key), mayChange: !isSet(kind) && isAtHome(context, settings) }
  }
  const refusedHere = (context: Context): ModelRefused | null => {
    const kind = kindIn(context)
    const { one, field } = things[kind]
    if (isSet(kind))
      return refuse('SET_ELSEWHERE', `It is set as ${field}_URL where Vexora is started. Change it there.`)
    if (isAtHome(context, settings)) return null
    return refuse('SET_ELSEWHERE', `A ${one} server is connected on the computer that Vexora runs on.`)
  }

  relay.get('/makers/:kind', (context) => context.json(present(context)))

  relay.get('/makers/:kind/offered', async (context) => {
    const maker = makers.of(kindIn(context))
    const models = maker ? await modelsOf(maker).catch((): string[] => []) : []
    return context.json({ ok: true, models } satisfies ModelsOffered)
  })

  relay.post('/makers/:kind', async (context) => {
    const { url, key, name } = recordOf(await readJson(context))
    const refused = refusedHere(context)
    if (refused) return context.json(refused, 403)
    const current = makers.of(kindIn(context))
    const isSame = url === undefined && current !== null
    const server = isSame ? current : { url: textOf(url), key: typedKey(textOf(key)) }
    const found = await firstThatAnswers(kindIn(context), server.url, server.key, textOf(name).trim())
    if ('error' in found) return context.json(found, 422)
    makers.keep({ ...found, since: isSame ? current.since : undefined })
    return context.json(present(context))
  })

  relay.delete('/makers/:kind', (context) => {
    const refused = refusedHere(context)
    if (refused) return context.json(refused, 403)
    makers.forget(kindIn(context))
    return context.json(present(context))
  })
}

function refuse(code: ModelRefused['code'], error: string): ModelRefused {
  return { ok: false, code, error }
}

/** People copy the address of a server as well as that of its interface, which most have at `/v1`. */
async function firstThatAnswers(
  kind: Surface,
  typed: string,
  key: string,
  name: string,
): Promise<Maker | ModelRefused> {
  if (!isKey(key))
    return refuse('KEY', 'There is a letter in the key that no key has. Copy it once more from where you got it.')
  const url = withoutRoute(plainAddress(typed))
  if (!url) return refuse('ADDRESS', 'The address has to look like http://127.0.0.1:1234/v1, without a key in it.')
  const isWhole = new URL(url).pathname !== '/'
  const first = await trial(makerAt(kind, isWhole ? url : `${url}/v1`, key, name))
  if (isWhole || !('error' in first) || first.code !== 'ADDRESS') return first
  return trial(makerAt(kind, url, key, name))
}

/** A server that doesn't know the interface has no such place. */
async function trial(maker: Maker): Promise<Maker | ModelRefused> {
  const { kind, url, model, isOwn } = maker
  const { one, many } = things[kind]
  const { origin } = new URL(url)
  const places = { image: ['/images/generations'], video: ['/videos', `${origin}/video`, `${origin}/sdcpp/v1/vid_gen`] }
  if (!(await isListening(url))) return refuse('ADDRESS', `Nothing answers at ${url}. Is the server running?`)
  let isThere = false
  for (const place of isOwn ? places[kind] : places[kind].slice(0, 1)) {
    const { status, headers: said } = await orderNothing(maker, place)
    if (status === 401 || status === 403) {
      return refuse('KEY', maker.key ? `The server at ${url} refuses this key.` : `The server at ${url} wants a key.`)
    }
    isThere ||= ![404, 405, 501].includes(status) && !/html/.test(said['content-type'] ?? '')
  }
  if (!isThere) return refuse('ADDRESS', `What answers at ${url} makes no ${many} in a way that Vexora knows.`)
  const models = await modelsOf(maker).catch((): string[] => [])
  if (model && models.length > 0 && !models.includes(model)) {
    return { ...refuse('NAME', `${nameOf(maker)} has no model called "${model}".`), models }
  }
  return isOwn || model || models.length > 0 ? maker : refuse('NAME', `Which model makes the ${one}? Name it.`)
}
