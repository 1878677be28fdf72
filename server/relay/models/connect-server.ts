import type { Context, Hono } from 'hono'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { ConnectedServer, ModelsOffered, ServerRefused } from '#rules/wire/model-routes'
import { isKey, typedKey } from '#rules/wire/typed-addresses'
import { isAtHome } from '../../entry'
import type { Settings } from '../../settings'
import { readJson } from '../read-json'
import { type Chosen, isListening, type Server } from './chosen-server'
import { plainAddress } from './model-addresses'

/** How users connect a server for one kind of work. */
interface Work {
  path: string
  /** "model" makes "A model server". */
  name: string
  /** Its name where Vexora is started. */
  setting: string
  example: string
  chosen: Chosen
  /** The end of the address of its interface, which people copy too. */
  route?: RegExp
  usualModel?: string
  /** Whether it does the work: why not, or null. */
  tryOut(server: Server, signal: AbortSignal): Promise<ServerRefused | null>
  offered?(signal: AbortSignal): Promise<string[]>
  /** Whether somebody does the work though nobody has named a server for it. */
  isFound?(signal: AbortSignal): Promise<boolean>
}

/** Whoever has started Vexora without such a server connects one on the page, and it does the next piece of work. */
export function connectsServer(relay: Hono, settings: Settings, work: Work): void {
  const { path, name, setting, chosen } = work

  const present = async (context: Context): Promise<ConnectedServer> => {
    const { url = '', model = '', key } = chosen.now() ?? {}
    const from = chosen.from()
    const mayChange = !chosen.isSet && isAtHome(context, settings)
    const isThere = from !== 'nowhere' || (await work.isFound?.(context.req.raw.signal)) === true
    return { ok: true, from, url, name: model, hasKey: Boolean(key), mayChange, isThere }
  }
  const refusedHere = (context: Context): ServerRefused | null => {
    if (chosen.isSet)
      return refuse('SET_ELSEWHERE', `It is set as ${setting} where Vexora is started. Change it there.`)
    if (isAtHome(context, settings)) return null
    return refuse('SET_ELSEWHERE', `A ${name} server is connected on the computer that Vexora runs on.`)
  }

  relay.get(path, async (context) => context.json(await present(context)))

  relay.get(`${path}/offered`, async (context) => {
    const models = (await work.offered?.(context.req.raw.signal).catch(() => [])) ?? []
    return context.json({ ok: true, models } satisfies ModelsOffered)
  })

  relay.post(path, async (context) => {
    const { url, key, name } = recordOf(await readJson(context))
    const refused = refusedHere(context)
    if (refused) return context.json(refused, 403)
    const current = url === undefined ? chosen.now() : null
    const server = current ?? { url: textOf(url), key: typedKey(textOf(key)) }
    const model = textOf(name).trim() || (work.usualModel ?? '')
    const found = await firstThatWorks(work, { ...server, model }, context.req.raw.signal)
    if ('error' in found) return context.json(found, 422)
    chosen.keep(found)
    return context.json(await present(context))
  })

  relay.delete(path, async (context) => {
    const refused = refusedHere(context)
    if (refused) return context.json(refused, 403)
    chosen.forget()
    return context.json(await present(context))
  })
}

export function refuse(code: ServerRefused['code'], error: string): ServerRefused {
  return { ok: false, code, error }
}

export function refusesKey({ url, key }: Server): ServerRefused {
  return refuse('KEY', key ? `The server at ${url} refuses this key.` : `The server at ${url} wants a key.`)
}

export function hasNoModel({ url, model }: Server, models: string[] = []): ServerRefused {
  return { ...refuse('NAME', `The server at ${url} has no model called "${model}".`), models }
}

/** People copy the address of a server as well as that of its interface, which most have at `/v1`. */
async function firstThatWorks(work: Work, typed: Server, signal: AbortSignal): Promise<Server | ServerRefused> {
  if (!isKey(typed.key))
    return refuse('KEY', 'There is a letter in the key that no key has. Copy it once more from where you got it.')
  const url = plainAddress(typed.url).replace(work.route ?? '', '')
  if (!url) return refuse('ADDRESS', `The address has to look like ${work.example}, without a key in it.`)
  if (!(await isListening(url))) return refuse('ADDRESS', `Nothing answers at ${url}. Is the server running?`)
  const addresses = new URL(url).pathname === '/' ? [`${url}/v1`, url] : [url]
  let refused: ServerRefused | null = null
  for (const address of addresses) {
    const server = { ...typed, url: address }
    refused = await work.tryOut(server, signal)
    if (!refused) return server
    if (refused.code !== 'ADDRESS') break
  }
  return refused!
}
