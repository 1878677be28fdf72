/*
 * Answers what the user's services were lately asked for, from the journal kept by the server. The
 * entries are fetched, narrowed to the services meant, and turned into one line each with its age,
 * service, permission, target and outcome. Search syntax and ids are taken out of the target
 * first, so that the line reads as words.
 */
import { askServer } from '#connectors/ask-service'
import { CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { connFind76 } from '#connectors/find-connector'
import { moduleWith, serviceTile112 } from '#connectors/operation-tables'
import { agoOf } from '#core/when'
import { servicesCalled } from '#rules/asks/connection-asks'
import { literal } from '#rules/language/literal'
import { listOf } from '#rules/record'
import type { JournalEntry } from '#rules/wire/service-routes'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { understandSays } from '#understand/says'

/**
 * With 12 entries, ten lines are followed by one that gives both numbers; with exactly ten that
 * line is left out.
 */
const mostListed = 10

/** What was asked of the user's services lately, by the server's own record. */
export async function tellJournal({ chat, said }: Asked, service: string = ''): Promise<Dispatch> {
  const says = understandSays(said)
  const { isGood, body } = await askServer('/api/connectors/journal')
  if (!isGood) return say(chat, says('journal.away'))
  const tiles = CONNECTOR_CATALOG76.flatMap(({ items }) => items)
  const meant = servicesCalled(service, tiles)
  // Entries are compared by tile, as the services meant are tiles too. Where none is meant, all
  // entries stay, in the order the server sent them.
  const all = (listOf(body?.entries) as JournalEntry[]).filter(
    (entry) => meant.length === 0 || meant.includes(tileOf(entry)),
  )
  if (all.length === 0) return say(chat, says('journal.none'))
  const lines = all.slice(0, mostListed).map((entry) => journalLine(entry, said))
  if (all.length > mostListed) lines.push(says('journal.newest', { shown: mostListed, all: all.length }))
  return say(chat, `${says('journal.head')}\n\n${lines.join('\n')}`, { outsideText: true })
}

/**
 * A service without a tile of its own goes by its id.
 */
const tileOf = ({ service }: JournalEntry) => serviceTile112(service) || service

function journalLine(entry: JournalEntry, said: string): string {
  const says = understandSays(said)
  const { service, op, outcome, at, times } = entry
  const spec = moduleWith(service, op)?.opSpec(service, op)
  // The outcome counts before the kind of operation: a write that failed is told as refused. An
  // operation without a spec is told as read.
  const done = says(`journal.${outcome !== 'ok' ? 'refused' : spec?.cls === 'w' ? 'done' : 'read'}`)
  const about = [
    agoOf(at, said),
    says('journal.entry', {
      service: connFind76(tileOf(entry))?.name ?? service,
      // What is allowed there has its name in English alone.
      permission: spec?.perm ?? op,
      target: literal(plainly(entry.target)),
    }),
    times > 1 ? `${done}, ${says('journal.times', { count: times })}` : done,
  ]
  return `- ${about.join(' — ')}`
}

/** Of what a service was asked for, the words: "from:anna in:inbox after:1798070400" was about Anna, and an id tells nobody anything. */
function plainly(target: string): string {
  // The order matters: the four prefixes go first and leave their values, because the last step
  // removes whatever still has the form key:value. "from:(Anna Berg) in:inbox" loses its brackets,
  // then "from:", then "in:inbox", and "Anna Berg" is left. An excluded term such as "-from:anna"
  // goes as a whole.
  const words = target
    .replace(/[(){}]/g, ' ')
    .replace(/(?<!\S)(?:from|to|subject|repo):/g, '')
    .replace(/(?<!\S)-?[a-z][a-z\d]*:\S*|\d{4}-\d\d-\d\dT\S+|(?<!\S)(?=\S*\d)[\w=-]{20,}(?!\S)/g, '')
  // A word that is repeated is told once, at its first place.
  return [...new Set(words.split(/\s+/).filter(Boolean))].join(' ')
}
