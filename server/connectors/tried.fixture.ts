import { fitted } from '#connectors/operations/allowed-values'
import { legOf } from '#connectors/operations/index'
import { type Answer, outsideWorld } from '../../tests/support/outside-world'
import { openApi } from './api'
import type { Credential, Parameters, SentFile } from './service'
import { services } from './services'

/** What a service answers, by method and path: "GET /v1/people/me". A list is given out one by one. Pages have an address. */
export type Answers = Record<string, Answer | Answer[]>

/** Does one operation, with the service played as its makers describe it, and tells what it was asked. */
export async function tried(
  name: string,
  params: Parameters,
  answers: Answers = {},
  file?: SentFile,
  extras: Credential['extras'] = {},
  zone = '',
) {
  const [id = '', op = ''] = name.split('.')
  const service = services[id]!
  const world = await outsideWorld()
  const credential = { key: 'token', extras }
  const base = typeof service.base === 'string' ? service.base : service.base(credential)
  const hosts = (service.hosts ?? []).filter((host) => !host.startsWith('.'))
  const bases = [base, ...hosts.map((host) => `https://${host}`)]
  const left = structuredClone(answers)
  for (const { host } of bases.map((base) => new URL(base))) {
    world.says(host as `${string}.${string}`, ({ method, path }) => {
      const answer = left[`${method} ${decodeURIComponent(path)}`] ?? { status: 404, text: '{}' }
      return Array.isArray(answer) ? answer.shift()! : answer
    })
  }
  for (const [address, page] of Object.entries(answers)) {
    if (address.startsWith('https:')) world.page(address, page as string)
  }
  const budget = { until: Date.now() + 10_000, signal: new AbortController().signal, ...(zone && { zone }) }
  const isRead = legOf(id)?.ops[op]?.[0] === 'r'
  const fit = isRead ? fitted(id, params, zone || 'UTC') : { params }
  if ('wrong' in fit) throw new Error(`${fit.wrong} takes ${fit.takes}`)
  const result = await services[id]!.ops[op]!(openApi(service, credential, budget), fit.params, file)
  return { result, asked: world.asked }
}
