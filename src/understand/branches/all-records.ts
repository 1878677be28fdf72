/*
 * Turns an order to delete whole kinds of records into one question and one joint deletion. The
 * records are collected once as kind, id and title, and that same array serves the count, the
 * question, the unpublishing and the removal, so what goes is what was asked about. Refusals and
 * early answers return before any record is removed.
 */
import { late } from '#core/late'
import { state } from '#core/state'
import { deleteGoal104 } from '#memory/goals/goals'
import { stillPublic, unpublishIdea } from '#memory/goals/idea-publishing'
import { deleteIdea105 } from '#memory/goals/ideas'
import { deleteTracked104 } from '#memory/lists/to-dos'
import { deleteMeeting } from '#memory/notes/meetings'
import { type Kind, kinds } from '#memory/record-kinds'
import { memorySays } from '#memory/says'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { isSure, keep, quoted, refuseInTemporary } from '#understand/branches/which-record'

const stores = ['goals104', 'tracked104', 'notes74', 'ideas105', 'meetings105'] as const

const remove: Readonly<Record<Kind['name'], (id: string) => unknown>> = {
  goal: (id) => deleteGoal104(state.goals104, id),
  task: (id) => deleteTracked104(state.tracked104, id),
  // A note is only marked as trashed and stays in the list; the id must still be found there.
  note: (id) => Object.assign(state.notes74.find((note) => note.id === id)!, { trashed: true }),
  idea: (id) => deleteIdea105(state.ideas105, id),
  meeting: (id) => deleteMeeting(state.meetings105, id),
}

/** "Delete all my notes and ideas": one question names them, and one press brings them all back. */
export async function deleteAll(asked: Asked): Promise<Dispatch> {
  const { chat, said, understanding } = asked
  const says = memorySays(said)
  const refused = await refuseInTemporary(asked, 'delete', [])
  if (refused) return refused
  const names = understanding.allRecords!
  const those = kinds
    .filter(({ name }) => names.includes(name))
    .flatMap(({ name, records }) => records().map(({ id, title }) => ({ kind: name, id, title })))
  const count = those.length
  if (count === 0) return say(chat, says(`nothing.${names[0]!}`))
  const titles = quoted(those.slice(0, mostTitles), says)
  // With 7 records five titles are quoted and left is 2; with 3 records left is 0, not -2.
  const question = says('deleteAll', { count, titles, left: Math.max(0, count - mostTitles) })
  if (!(await isSure(chat, 'records-delete', question, says('yesDelete'), says('keepIt'))))
    return say(chat, says('kept'))
  // Comes before keep, so an idea that can't be unpublished ends the turn with no record deleted.
  for (const { kind, id } of those)
    if (kind === 'idea' && !(await unpublishIdea(id))) return say(chat, says.retell('sharing', stillPublic))
  // The cancellations start together, and the function returned calls whatever way back each of
  // them gave; other kinds give null and are skipped.
  const endCheckIns = async () => {
    const ended = those.map(({ kind, id }) =>
      kind === 'goal' ? late.cancelGoalJobs104?.(id) : kind === 'task' ? late.cancelTrackedJobs104?.(id) : null,
    )
    const ways = await Promise.all(ended)
    return () => Promise.all(ways.map((goBack) => goBack?.()))
  }
  const removeThem = () => {
    for (const { kind, id } of those) remove[kind](id)
  }
  const line = says('allDeleted', { count })
  return keep(asked, stores, line.replace(/[.。]$/, ''), line, removeThem, endCheckIns)
}
const mostTitles = 5
