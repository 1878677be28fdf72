/*
 * Reads the state of cars through Tessie and sends them orders. The named orders share one
 * function, which turns a refusal inside a successful answer into an error. For what has no
 * operation of its own, rawGet and rawRequest take a free path; the first is kept to reading, the
 * second may use any of the listed methods. The state and the raw answers pass through
 * withoutTokens before they are returned.
 */
import type { tessie as leg } from '#connectors/operations/tessie'
import { isRecord, recordOf } from '#rules/record'
import { type Api, at, inFolders, type Query, type Raw, Refused, type Service } from '../service'
import { answerIn, asMeant, rowsOf } from '../values'

/**
 * The keys are what a user may ask for, the values what stands in Tessie's address: "boombox" is
 * sent as "remote_boombox".
 */
const commands: Readonly<Record<string, string>> = { honk: 'honk', flash: 'flash', boombox: 'remote_boombox' }
const methods: readonly unknown[] = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE']

export const tessie: Service<typeof leg> = {
  base: 'https://api.tessie.com',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  probe: (api) => api.get(at`/vehicles`),
  ops: {
    async listVehicles(api) {
      return {
        results: (await vehicles(api)).map(({ vin, last_state: state }) => {
          const { display_name: name, charge_state: charge } = recordOf(state)
          const { battery_level: level, battery_range: range } = recordOf(charge)
          // Only a missing level leaves the summary empty; a flat battery still shows as "0 %".
          return { name: name || 'Vehicle', subject: vin, summary: level === undefined ? '' : `${level} %`, vin, range }
        }),
      }
    },
    async getVehicleState(api, { vin }) {
      const [state, status] = await Promise.all([api.get(at`/${vin}/state`), api.get(at`/${vin}/status`)])
      return { state: withoutTokens(state), status }
    },
    commandVehicle(api, { vin, command }) {
      const name = String(command).trim().toLowerCase()
      // hasOwn keeps out names that every object inherits, such as "constructor". Case and outer
      // spaces are already gone, so " Flash " is accepted.
      if (!Object.hasOwn(commands, name)) throw new Refused('invalid_request', { missing: 'command' })
      return order(api, vin, commands[name]!)
    },
    scheduleSoftwareUpdate: (api, { vin, offsetSeconds }) => {
      // A missing or unreadable offset becomes 0 seconds.
      return order(api, vin, 'schedule_software_update', { in_seconds: Number(offsetSeconds) || 0 })
    },
    cancelSoftwareUpdate: (api, { vin }) => order(api, vin, 'cancel_software_update'),
    async rawGet(api, { path, query }) {
      const wanted = at`${inFolders(path)}`
      // What only reads needs nobody's yes, and a car may take an order also from a request that reads.
      if (/\/(?:command|wake)(?:\/|$)/i.test(wanted)) throw new Refused('unknown_op')
      return withoutTokens(await api.get(wanted, queryOf(query)))
    },
    rawRequest(api, { method, path, query, body }) {
      const wanted = String(method).trim().toUpperCase()
      // The check comes before the cast below, which is true only because of it. Small letters are
      // fine: "post" was made "POST" above.
      if (!methods.includes(wanted)) throw new Refused('invalid_request', { missing: 'method' })
      return raw(api, wanted as Raw['method'], path, query, body)
    },
    // A failed request rejects, so ok is never returned for a key that can't list the vehicles.
    verifyToken: async (api) => ({ ok: true, vehicles: (await vehicles(api)).length }),
  },
}

const vehicles = async (api: Api) => rowsOf(recordOf(await api.get(at`/vehicles`)).results)

/** A car that didn't do it says so in an answer that looks like success. */
async function order(api: Api, vin: unknown, command: string, query: Query = {}): Promise<unknown> {
  // The order's details go in the query; the body stays empty.
  const answer = recordOf(await api.post(at`/${vin}/command/${command}`, undefined, query))
  if (answer.result === false) throw new Refused('provider_refused', { detail: String(answer.reason ?? '') })
  return answer
}

/** With these the car itself is spoken to. They stand with its state, also where that is part of a list. */
function withoutTokens(answer: unknown): unknown {
  if (Array.isArray(answer)) return answer.map(withoutTokens)
  if (!isRecord(answer)) return answer
  // Works at any depth and on a copy, so the answer passed in isn't changed. Lists are walked item
  // by item, and plain values and null come back as they are.
  const { tokens, backseat_token, ...state } = answer
  return Object.fromEntries(Object.entries(state).map(([name, value]) => [name, withoutTokens(value)]))
}

async function raw(api: Api, method: Raw['method'], path: unknown, query: unknown, body: unknown): Promise<unknown> {
  // Without a body the Content-Type is left out too.
  const sent = body ? { body: JSON.stringify(asMeant(body)), headers: { 'Content-Type': 'application/json' } } : {}
  return withoutTokens(answerIn(await api.send(at`${inFolders(path)}`, { method, query: queryOf(query), ...sent })))
}

/** Typed as in an address, or given by name. */
function queryOf(query: unknown): Query {
  if (typeof query !== 'string') return recordOf(query)
  // "?a=1&b=2" becomes a: "1" and b: "2". Values stay text, and of a name given twice the last one
  // counts.
  return Object.fromEntries(new URLSearchParams(query.replace(/^\?/, '')))
}
