import { expect, test } from 'vitest'
import { call } from '#operations/dispatch'
import { Refused } from '#operations/kit/copy'
import { libraries } from '#operations/libraries'

const secret = 'Bearer abcd1234efgh5678'

function held(levels: number): unknown {
  return levels === 0 ? secret : { apiKey: secret, text: secret, items: [held(levels - 1)] }
}

function round(): unknown {
  const ring: Record<string, unknown> = {}
  ring.items = [ring, ring]
  return ring
}

/** What nobody would hand in on purpose. Made anew each time, since some operations write into what they are given. */
const odd = (): unknown[] => [
  undefined,
  null,
  0,
  Number.NaN,
  '',
  '\u0000 x '.repeat(9000),
  [],
  [null, 7, [secret]],
  held(30),
  round(),
  Symbol('s'),
  new Date(Number.NaN),
  JSON.parse('{"__proto__": {"ok": true}, "constructor": 1}'),
]

/** Adapters that are all there, and all answer the same. */
const answering = (answer: () => unknown) =>
  new Proxy({}, { get: (_, name) => (typeof name === 'string' && name !== 'then' ? answer : undefined) })

const sets: readonly unknown[] = [
  undefined,
  7,
  answering(() => null),
  answering(() => ({ ok: true, data: held(3), status: secret, reason: secret })),
  answering(() => Promise.reject(new Error(secret))),
  answering(() => {
    throw new Error(secret)
  }),
]

const text = (value: unknown): string => {
  const seen = new Set()
  const visible = (_: string, member: unknown) => {
    if (typeof member === 'bigint' || typeof member === 'symbol') return String(member)
    if (typeof member !== 'object' || member === null) return member
    if (seen.has(member)) return null
    seen.add(member)
    return member
  }
  return JSON.stringify(value, visible) ?? ''
}

/** What hangs does so however long it is waited for. */
async function settling(work: unknown): Promise<void> {
  let limit: ReturnType<typeof setTimeout> | undefined
  const tooLong = new Promise((_, fail) => {
    limit = setTimeout(fail, 20_000, 'hangs')
  })
  await Promise.race([work, tooLong]).finally(() => clearTimeout(limit))
}

/** Whatever a library is given, it answers: nothing is thrown, nothing hangs. */
test.each(Object.entries(libraries))('every operation of %s answers', async (key, load) => {
  const { operations, parameters = {} } = await load()
  for (const [name, operation] of Object.entries(operations)) {
    if (typeof operation !== 'function') continue
    for (const adapters of sets) {
      for (const input of odd()) {
        const given = (parameters[name] ?? ['input', 'adapters']).map((role) =>
          role === 'adapters' ? adapters : input,
        )
        try {
          await settling(operation(...given))
        } catch (error) {
          // An argument that is missing is said plainly, and nothing else is ever thrown.
          if (error instanceof Refused) continue
          throw new Error(`${name}(${text(input).slice(0, 80)}): ${error}`)
        }
      }
      const answer = await call(key, name, {}, adapters)
      expect(text(answer), `${name} lets no secret of an adapter through`).not.toContain('abcd1234')
    }
  }
})
