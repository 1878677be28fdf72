/*
 * Tells what was lately read or done in the user's connected services. The record is fetched from
 * the server, narrowed to the services that the question names, and each entry left becomes one
 * line with its age, service, operation and outcome.
 */
import { askServer } from '#connectors/call'
import { CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { connFind76 } from '#connectors/lookup'
import { moduleWith, serviceTile112 } from '#connectors/modules'
import { servicesCalled } from '#rules/asks/connection-asks'
import { literal } from '#rules/language/literal'
import { listOf } from '#rules/record'
import { agoInWords } from '#rules/records/devices'
import type { JournalEntry } from '#rules/wire/service-routes'
import type { Asked } from '#talk/asked'
import type { Dispatch } from '#talk/context'
import { say } from '#talk/say'

const mostListed = 10

/** What was asked of the user's services lately, by the server's own record. */
export async function tellJournal({ chat }: Asked, service: string = ''): Promise<Dispatch> {
  const { isGood, body } = await askServer('/api/connectors/journal')
  if (!isGood) return say(chat, 'The server could not tell what was read just now. Try again in a moment.')
  const tiles = CONNECTOR_CATALOG76.flatMap(({ items }) => items)
  // Where no service is recognised in the words, this is empty and the entries of all services are
  // told.
  const meant = servicesCalled(service, tiles)
  const all = (listOf(body?.entries) as JournalEntry[]).filter(
    (entry) => meant.length === 0 || meant.includes(tileOf(entry)),
  )
  if (all.length === 0) return say(chat, 'Nothing has been read from your services yet — the record is empty.')
  // The first ten are told as the newest, so the server has to send the latest first. Of 14
  // entries, ten are listed and the last line says "10 of 14".
  const lines = all.slice(0, mostListed).map(journalLine)
  if (all.length > mostListed) lines.push(`(showing the newest ${mostListed} of ${all.length})`)
  return say(chat, `What has been read lately:\n\n${lines.join('\n')}`, { outsideText: true })
}

const tileOf = ({ service }: JournalEntry) => serviceTile112(service) || service

function journalLine(entry: JournalEntry): string {
  const { service, op, outcome, at, times } = entry
  const spec = moduleWith(service, op)?.opSpec(service, op)
  // Any outcome but "ok" is told as refused. An operation that no module knows has no class, and
  // is told as read.
  const done = outcome !== 'ok' ? 'refused' : spec?.cls === 'w' ? 'done' : 'read'
  const target = plainly(entry.target)
  const about = [
    agoInWords(at, Date.now()),
    `${connFind76(tileOf(entry))?.name ?? service}: ${spec?.perm ?? op}${target && ` (${literal(target)})`}`,
    times > 1 ? `${done}, ${times} times in all` : done,
  ]
  return `- ${about.join(' — ')}`
}

/** Of what a service was searched for, the words: "from:anna in:inbox after:1798070400" was about Anna. */
function plainly(target: string): string {
  // The order matters. Brackets go first, so that "(from:anna" begins after a space. Then "from:"
  // loses its label and keeps its word, before the last step drops every other "key:value" whole,
  // and "-from:anna" with them.
  const words = target
    .replace(/[(){}]/g, ' ')
    .replace(/(?<!\S)(?:from|to|subject|repo):/g, '')
    .replace(/(?<!\S)-?[a-z]+:\S*|\d{4}-\d\d-\d\dT\S+/g, '')
  // A word that comes twice, as in "from:anna to:anna", is told once.
  return [...new Set(words.split(/\s+/).filter(Boolean))].join(' ')
}
