import type { ListOf, Meeting } from '#core/records'
import { dayFor } from '#memory/log/days'
import { type MemorySays, memorySays } from '#memory/says'
import { timedId } from '#rules/ids'
import { anyOf } from '#rules/phrases'
import { emptyMeeting, emptyRecap, type Recap } from '#rules/records/life-records'
import { cut } from '#rules/text'

/** What was said in meetings, and what came of it. Each function changes the store that it is given; whoever calls it saves. */

const mostMeetings = 100
const longest = { title: 120, transcript: 100_000, line: 500 }
const mostLines = 20
const mostAttendees = 50

type Store = ListOf<Meeting>

export type Recorded = { meeting: Meeting; isNew: boolean } | { refusal: string }

/** What is told of a meeting that is there goes to it, whole or not at all. Newest first. */
export function recordMeeting(
  store: Store,
  { title, date, text }: { title: string; date: string; text: string },
  now: number,
): Recorded {
  const name = cut(title.trim(), longest.title)
  if (!name || !text.trim()) return { refusal: 'Write down what was said first.' }
  const known = store.list.find((one) => one.title.toLowerCase() === name.toLowerCase())
  const transcript = [known?.transcript.trim(), text.trim()].filter(Boolean).join('\n')
  if (transcript.length > longest.transcript) {
    return { refusal: 'A meeting has room for 100,000 characters — record the rest under another title.' }
  }
  if (!known && store.list.length >= mostMeetings) {
    return { refusal: `There is room for ${mostMeetings} meetings — delete one first.` }
  }
  const meeting = known ?? {
    ...emptyMeeting(),
    id: timedId('meet105-', 6, now, Math.random),
    title: name,
    date,
    createdAt: now,
  }
  meeting.transcript = transcript
  meeting.recap = recapSkeleton105(meeting.transcript)
  meeting.attendees = attendeesIn(meeting.transcript)
  if (!known) store.list = [meeting, ...store.list]
  return { meeting, isNew: !known }
}

export function deleteMeeting(store: Store, id: string): void {
  store.list = store.list.filter((meeting) => meeting.id !== id)
}

const words = (list: string) => anyOf(list, 'i')
const startsWith = (list: string) => new RegExp(`^[-•*\\s]*(?:${anyOf(list).source})`, 'i')

const decision = startsWith(
  `decided, agreed, settled, confirmed, we decided, we agreed, we settled, we confirmed, decision, beschlossen, vereinbart, entschieden,
  beschluss, wir haben beschlossen, wir haben vereinbart, wir haben entschieden, decidido, acordado, decidimos, acordamos,
  hemos decidido, hemos acordado, décidé, convenu, nous avons décidé, on a décidé`,
)
const decisionInOtherScripts = /^[-•*\s]*(?:我们)?(?:决定|同意|确定)|決定|決めた/
const proposal = words(
  'propose, proposal, suggest, consider, option, vorschlag, vorschlagen, schlägt vor, propone, propuesta, proposition',
)
const disagreement = words(
  'disagree, against, object, not convinced, dagegen, nicht überzeugt, widerspricht, en contra, contre, pas convaincu',
)
const action = /^[-•*\s]*(?:action|to-?do|aufgabe|tarea|acción|à faire|待办|行动)\s*[:：]\s*(.+)$/i
const owner = /\s*[(（]([^()（）]{1,60})[)）]\s*$/
const present =
  /^(?:attendees|participants|present|teilnehmer(?:innen)?|anwesend|asistentes|participantes|présents|partecipanti|presenti|presentes|与会者|参会者|参加者)\s*[:：]\s*(.+)$/i

/** What comes of a meeting, in its own words: nothing is added, and nobody is given a task that no one has named. */
export function recapSkeleton105(transcript: string): Recap {
  const lines = linesOf(transcript).filter((line) => !present.test(line))
  const those = (fits: (line: string) => boolean) => lines.filter(fits).slice(0, mostLines)
  const recap: Recap = {
    ...emptyRecap(),
    decisions: those((line) => decision.test(line) || decisionInOtherScripts.test(line)),
    proposals: those((line) => proposal.test(line)),
    openQuestions: those((line) => /[?？]$/.test(line)),
    disagreements: those((line) => disagreement.test(line)),
    actions: those((line) => action.test(line)).map((quote) => {
      const text = action.exec(quote)![1]!
      return { text: text.replace(owner, ''), owner: owner.exec(text)?.[1]?.trim() ?? '', quote }
    }),
  }
  // Whoever tells what was decided rarely says so in each line.
  if (isEmptyRecap(recap)) return { ...recap, decisions: lines.slice(0, mostLines) }
  const { decisions, proposals, openQuestions, disagreements, actions } = recap
  const told = new Set([
    ...decisions,
    ...proposals,
    ...openQuestions,
    ...disagreements,
    ...actions.map(({ quote }) => quote),
  ])
  // Of short notes nothing is left out; a whole transcript would hide what counts.
  return lines.length > mostLines ? recap : { ...recap, background: lines.filter((line) => !told.has(line)) }
}

/** In a chat, all is often said in one line. */
function linesOf(text: string): string[] {
  const lines = text.split('\n').filter((line) => line.trim())
  const pieces = lines.length > 1 ? lines : (text.match(/[^.!?。？！]+(?:[.!?。？！]+|$)/g) ?? [])
  return pieces.map((line) => cut(line.trim(), longest.line)).filter(Boolean)
}

/** Those that a line names who were there. */
export function attendeesIn(text: string): string[] {
  const names = text.split('\n').flatMap((line) => present.exec(line.trim())?.[1]?.split(/[,、，;]/) ?? [])
  return [...new Set(names.map((name) => cut(name.trim().replace(/\.$/, ''), longest.title)).filter(Boolean))].slice(
    0,
    mostAttendees,
  )
}

export function isEmptyRecap(recap: Recap): boolean {
  return Object.values(recap).every((list) => list.length === 0)
}

/** Under their headings, in the order in which they are read, for whoever has said this. */
export function recapParts({ recap }: Meeting, said = ''): [heading: string, lines: string[]][] {
  const says = memorySays(said)
  const { decisions, proposals, openQuestions, actions, disagreements, background } = { ...emptyRecap(), ...recap }
  const quoted = (lines: string[]) => lines.map((line) => `“${line}”`)
  const parts: [string, string[]][] = [
    [says('recap.decisions'), quoted(decisions)],
    [says('recap.proposals'), proposals],
    [says('recap.openQuestions'), openQuestions],
    [says('recap.actions'), withOwners(actions, says)],
    [says('recap.disagreements'), quoted(disagreements)],
    [says('recap.background'), background],
  ]
  return parts.filter(([, lines]) => lines.length > 0)
}

const withOwners = (actions: Recap['actions'], says: MemorySays) =>
  actions.map(({ text, owner }) => `${text} (${owner || says('noOwner')})`)

/** To those who were there, and to no one else. */
export function composeFollowUp105({ title, date, attendees, recap }: Meeting, said = ''): string {
  const says = memorySays(said)
  const { decisions, actions, openQuestions } = { ...emptyRecap(), ...recap }
  const parts = [
    [says('recap.decisions'), decisions],
    [says('recap.actions'), withOwners(actions, says)],
    [says('recap.openQuestions'), openQuestions],
  ] as const
  const lines = parts.flatMap(([heading, all]) => (all.length > 0 ? `${heading}: ${all.join('; ')}` : []))
  const about = says('mailAbout', { title, day: dayFor(said, date) })
  return `${says('mailTo', { names: attendees.join(', '), title })}\n\n${[about, ...lines].join('\n')}`
}
