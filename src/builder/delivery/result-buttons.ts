import { chatsSays } from '#chats/says'
import type { Chat, Message } from '#core/records'
import { html, type Markup } from '#kit/markup'
import { isInFlightJobStatus1, isUnfinishedJobStatus } from '#rules/builds/job-states'

const tellsOfBuild = ({ buildDone, buildUnfinished }: Message) => Boolean(buildDone || buildUnfinished)

/** Only the latest word on a project leads to what it is now. */
function isLatest(message: Message, { buildJob: job, messages }: Chat): boolean {
  if (!job || Object.keys(job.files ?? {}).length === 0 || isInFlightJobStatus1(job.status)) return false
  return messages.findLast(tellsOfBuild) === message
}

/** The link of an app comes before its buttons where only a tab of its own shows all of it. */
export const opensFirst = (content: string): boolean => /\]\([^()\s]*\) \[\[ZIP\]\]/.test(content)

/** Stands in the text of a finished build, in place of its archive. Earlier ones can still be downloaded. */
export function buildResult(message: Message, chat: Chat): Markup | null {
  if (!message.buildDone) return null
  const isNow = isLatest(message, chat)
  const words = chatsSays(chat, message)
  const canTry = isNow && message.isPage === true
  return html`<span class="build-result">${
    canTry &&
    html`<button type="button" class="button${!opensFirst(message.content) && ' primary'}" data-build-try="page">${words('button.tryIt')}</button>`
  }<button type="button" class="button${isNow && !canTry && ' primary'}" data-dl76>${words('button.download')}</button>${
    isNow &&
    !canTry &&
    html`<button type="button" class="button" data-build-try="text">${words('button.files')}</button>`
  }</span>`
}

/** Where others may have had a say in an app, it asks before it goes anywhere that the user hasn't named. */
export function barredSites(message: Message, chat: Chat): Markup | null {
  const { barred = [], hosted75 } = chat.buildJob ?? {}
  if (
    !message.buildDone ||
    barred.length === 0 ||
    !(hosted75?.workerUrl ?? hosted75?.nodeUrl) ||
    !isLatest(message, chat)
  )
    return null
  const says = chatsSays(chat, message)
  return html`<div class="card"><p class="card-note">${says('app.barred', { sites: barred.join(', ') })}</p><div class="card-buttons"><button type="button" class="button" data-build-allow="${barred.join(' ')}">${says('button.allowSites')}</button></div></div>`
}

/** Pressing "Try again" says it. */
export function unfinishedButtons(message: Message, chat: Chat): Markup | null {
  const { buildJob: job, messages } = chat
  const status = job?.status
  if (!message.buildUnfinished || !isUnfinishedJobStatus(status) || messages.findLast(tellsOfBuild) !== message)
    return null
  const says = chatsSays(chat, message)
  return html`<div class="chips"><button type="button" class="button primary" data-opt104 data-opt-text="${says('button.tryAgain')}">${says('button.tryAgain')}</button>${
    status === 'gate-blocked' &&
    html`<button type="button" class="button" data-build-review>${says('button.lookAt')}</button>`
  }</div>`
}
