/*
 * Decides whether a message in a chat carries a button to its build, and draws it. The message has
 * to tell of a build that is done or blocked, and the chat's job must hold files and not be in
 * flight.
 */
import type { Chat, Message } from '#core/records'
import { html, type Markup } from '#kit/markup'
import { isInFlightJobStatus1 } from '#rules/builds/jobs'

const tellsOfBuild = ({ buildDone, buildGateBlocked20: isBlocked }: Message) => Boolean(buildDone || isBlocked)

/** The latest word on a build leads to what it has become. */
export function reviewButtons(message: Message, chat: Chat): Markup | null {
  const { buildJob: job } = chat
  if (!tellsOfBuild(message) || !job || Object.keys(job.files ?? {}).length === 0) return null
  // Compared by identity: only the very object in chat.messages gets the button, not a copy of it,
  // and an older message loses its button once a later one tells of a build.
  if (isInFlightJobStatus1(job.status) || chat.messages.findLast(tellsOfBuild) !== message) return null
  const isBlocked = job.status === 'gate-blocked'
  return html`<div class="chips">
    <button type="button" class="button${isBlocked && ' primary'}" data-build-review>${isBlocked ? 'Look at it' : 'Try it here'}</button>
  </div>`
}
