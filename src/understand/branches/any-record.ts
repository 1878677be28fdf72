import { recordsCalled, recordsNear } from '#memory/record-kinds'
import { memorySays } from '#memory/says'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { offer, quoted } from '#understand/branches/which-record'

/** Of a name that a note and a task have, or two notes, the user picks the one that is meant. None has it: then what is like it. */
export function pickRecord({ chat, said, understanding }: Asked): Promise<Dispatch> {
  const says = memorySays(said)
  const { name, way, text } = understanding.whichRecord!
  const called = recordsCalled(name, way)
  const hits = called.length > 0 ? called : recordsNear(name, way)
  const kinds = new Set(hits.map(({ kind }) => kind))
  const ways = hits.slice(0, mostOffered).map(({ kind, id, title }) => {
    const label = kinds.size > 1 ? says('kindOf', { title, kind: kind.name }) : title
    return { label, text: label, order: kind.order(id, way, text), said }
  })
  const [only] = kinds
  const missing = (then: string) => says('missing', { name, then }).trim()
  if (hits.length === 0) return say(chat, missing(''))
  const which = says('which', { kind: kinds.size === 1 ? only!.name : 'task' })
  const question = `${which} ${quoted(
    ways.map(({ label }) => ({ id: '', title: label })),
    says,
  )}`
  return offer(chat, called.length > 0 ? question : missing(question), ways)
}
const mostOffered = 5
