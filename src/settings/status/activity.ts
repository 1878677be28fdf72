/*
 * Draws what runs now and, below it, what is finished, newest first. The finished rows are merged
 * from two sources: the record of things done, and the build jobs kept in the chats. The live part
 * has a function and an element of its own, so it can be drawn again without going through all
 * chats.
 */
import { switchChat } from '#chats/chat'
import { VexoraActivity102 } from '#core/done-by-itself'
import { guard } from '#core/guard'
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { settingGroup } from '#kit/setting-rows'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { closeSettings76 } from '#settings/open-and-close'
import { dateAndTime, entryRow } from '#settings/status/entries'
import { drawRunning } from '#settings/status/running'
import { drawShells } from '#settings/status/shells'

interface Finished {
  id: string
  text: string
  at: number
  chatId: string | null
}

const mostShown = 50
/**
 * The status is put in lower case before it is compared, so these have to be in lower case too.
 */
const over = ['done', 'failed', 'completed', 'finished']

/** What runs is drawn anew each second; what is over isn't looked for again. */
export function drawActivity(): Markup {
  const rows = finished()
    .slice(0, mostShown)
    .map(({ id, text, at, chatId }) => {
      const entry = { key: id, title: text, lines: [dateAndTime(at)] }
      // The chat may be gone by now. Its row stays in the list, but without a press that would
      // lead nowhere.
      return entryRow(chatId && state.chats[chatId] ? { ...entry, press: 'openChat', id: chatId } : entry)
    })
  return html`<div id="statusLive148" class="status-part">${drawLive()}</div>
    ${settingGroup('Finished', rows)}`
}

export const drawLive = (): Markup => html`${drawRunning()}${drawShells()}`

function finished(): Finished[] {
  // If the record can't be read, the empty list stands in for it and the builds still show.
  const done = guard('Reading what was done', VexoraActivity102.read, [])
  return [...done, ...finishedBuilds()].sort((one, other) => other.at - one.at)
}

function finishedBuilds(): Finished[] {
  return Object.values(state.chats).flatMap((chat) => {
    const job = recordOf(chat.buildJob)
    const status = textOf(job.status).toLowerCase()
    // A job that still runs, or a chat with no such status, adds no row.
    if (!over.includes(status)) return []
    const name = textOf(job.projectName) || textOf(job.description130) || chat.title || 'Build'
    // In order of preference. `find(Number)` takes the first that converts to a number other than
    // 0: of `undefined`, 0, 1700 and 1800 it takes 1700. A date written as text converts to `NaN`
    // and is passed over. If none fits, `at` is 0 and the build sorts to the end.
    const times = [job.updatedAt, job.finishedAt, job.completedAt, chat.updated]
    return {
      id: `build:${chat.id}`,
      text: status === 'failed' ? `${name} — failed` : name,
      at: Number(times.find(Number)) || 0,
      chatId: chat.id,
    }
  })
}

export function openChatFromStatus(id: string): void {
  closeSettings76()
  switchChat(id)
}
