/*
 * Merges builds, worked out from each chat's job record, with the entries that VexoraActivity102
 * reads, and keeps the newest 20. Both sources give a time as a number, which is turned into words
 * only after the sorting.
 */
import { VexoraActivity102 } from '#core/done-by-itself'
import { state } from '#core/state'
import { isTemporary } from '#core/temporary'
import { timeWord } from '#memory/record-list'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

interface Done {
  text: string
  when: string
  /** As long as there is such a chat. */
  chatId: string | null
}

const most = 20

/** What was built, and what ran while the user was away, newest first. */
export function recentActivity(): Done[] {
  return [...builds(), ...VexoraActivity102.read()]
    .sort((one, other) => other.at - one.at)
    .slice(0, most)
    .map(({ at, text, chatId }) => ({
      text,
      when: timeWord(at) || 'recently',
      chatId: chatId && state.chats[chatId] ? chatId : null,
    }))
}

function builds(): { at: number; text: string; chatId: string | null }[] {
  return Object.values(state.chats).flatMap((chat) => {
    const { status, finishedAt, startedAt, projectName, files } = recordOf(chat.buildJob)
    if (!status || isTemporary(chat)) return []
    const count = Object.keys(recordOf(files)).length
    const name = textOf(projectName) || chat.title || 'a chat'
    // Two files end the line in ", 2 files", one in ", 1 file", and with none the count is left
    // out.
    const text = `Build in "${name}" — ${textOf(status)}${count > 0 ? `, ${count} ${count === 1 ? 'file' : 'files'}` : ''}`
    // The end of a job goes before its start. A time that is no number becomes 0, since NaN would
    // upset the sort.
    return { at: Number(finishedAt || startedAt || chat.updated) || 0, text, chatId: chat.id }
  })
}
