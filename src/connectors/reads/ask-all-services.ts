import { accountsToAsk } from '#connectors/accounts'
import { permissionValue } from '#connectors/may-do'
import { moduleWith } from '#connectors/operation-tables'
import { type Reading, readOrRecall } from '#connectors/reads/last-answers'
import { type Entry, type Source, type Span, sources } from '#connectors/reads/messages-plans-figures'
import { connectorRecord, connState76, wasConnected } from '#connectors/records'
import { listOf, recordOf } from '#rules/record'
import { type Across, serviceName } from '#rules/services'
import { textOf } from '#rules/text'

/** A source that the user has connected, and whether it may be asked. */
export interface Connected extends Source {
  tile: string
  service: string
  name: string
  may: 'allow' | 'ask' | 'deny' | 'unknown'
  /** In entries. */
  mostTold: number
}

export interface Told {
  name: string
  service: string
  entries: Entry[]
  /** There is more than was asked for. */
  isPart: boolean
  /** It can't be reached, and has told this then. */
  savedAt?: number
  /** Why nothing could be read. */
  trouble?: string
  /** The same as a code. */
  error?: string
}

/** Also where the user has begun to sign in anew, and gone away. */
const isSignedIn = (tile: string) => ['connected', 'attention'].includes(connState76(tile)) || wasConnected(tile)

/** One whose sign-in has ended is named as well: nobody should take its silence for no news. */
export function connectedFor(kind: Across): Connected[] {
  const there = Object.entries<Source>(sources[kind]).filter(([tile]) => isSignedIn(tile))
  return there.map(([tile, source]) => {
    const { service = tile, op } = source
    const { perm } = moduleWith(service, op)!.opSpec(service, op)!
    const may = permissionValue(connectorRecord(tile), perm)
    return { ...source, tile, service, name: serviceName(service), may, mostTold: mostTold[kind] }
  })
}

/** A daily stand-up would leave no room for the rest of a week. */
const mostTold = { messages: 10, plans: 60, figures: 10 } as const satisfies Record<Across, number>

/** Asks all of them at once. One that fails hides nothing of the others. */
export async function askAll(asked: readonly Connected[], span: Span, signal: AbortSignal): Promise<Told[]> {
  const answers = asked.map(async (source) => {
    const accounts = await accountsToAsk(source.tile)
    return Promise.all(accounts.map((account) => askOne(source, span, account, signal)))
  })
  return (await Promise.all(answers)).flat(2)
}

class Refusal extends Error {
  constructor(readonly answer: Reading) {
    super(answer.error)
  }
}

async function askOne(source: Connected, span: Span, account: string, signal: AbortSignal): Promise<Told[]> {
  const { service } = source
  const told = { service, name: account ? `${source.name} (${account})` : source.name }
  const troubled = (answer: Reading) => ({
    ...{ entries: [], isPart: false, trouble: moduleWith(service, source.op)!.errLine(answer) },
    ...(answer.error && { error: answer.error }),
  })
  /** What of it is silent, as one of several calendars. */
  const silent = new Set<string>()
  let savedAt: number | undefined
  try {
    const found = await source.read(async (op, params) => {
      const answer = await readOrRecall(service, op, params, { signal, isLook: true, ...(account && { account }) })
      if (!answer.ok) throw new Refusal(answer)
      savedAt ??= answer.savedAt
      for (const place of listOf(recordOf(answer.result).unread)) silent.add(textOf(place))
      return answer.result
    }, span)
    const isWithin = ({ at }: Entry) => at === undefined || (at >= span.from && at < span.to)
    const entries = found.filter(isWithin).map((one) => withAccount(one, account))
    const missing = { ok: false, error: 'no_answer' }
    return [
      {
        ...told,
        entries: entries.slice(0, source.mostTold),
        isPart: entries.length > source.mostTold,
        ...(savedAt && { savedAt }),
      },
      ...[...silent].map((place) => ({ service, name: `${told.name}, ${place}`, ...troubled(missing) })),
    ]
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return [{ ...told, ...troubled(error.answer) }]
  }
}

function withAccount(entry: Entry, account: string): Entry {
  return entry.mail && account ? { ...entry, mail: { ...entry.mail, account } } : entry
}
