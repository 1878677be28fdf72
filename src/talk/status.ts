import { shows } from '#core/shows'
import { state } from '#core/state'
import { findId } from '#kit/page'

export const connectionLost = 'Connection lost — Vexora will finish this when you are back online.'

/** The only texts of the line above the chat: progress shows in the typing bubble, news in notices. */
const stopped = 'Stopped'
const instructions = [stopped, connectionLost, 'Reply ready in another chat']

/** That the user has stopped something is soon no news any more, least of all in another chat. */
let passing: ReturnType<typeof setTimeout> | undefined
let stoppedIn: string | null | undefined
shows(() => stoppedIn !== undefined && stoppedIn !== state.currentChatId && setStatus(''))

export function setStatus(text: string): void {
  const line = findId('statusHint')
  if (!line) return
  const shown = instructions.includes(text) ? text : ''
  line.textContent = shown
  line.classList.toggle('hidden', !shown)
  line.classList.toggle('passing', shown === stopped)
  stoppedIn = shown === stopped ? state.currentChatId : undefined
  clearTimeout(passing)
  if (shown === stopped) passing = setTimeout(setStatus, 5000, '')
}

/** The chat whose reply landed while another was on the screen. */
let replyReadyIn: string | null = null

export function announceReply(chatId: string | null): void {
  replyReadyIn = chatId
}

/** Opening that chat is the answer to the notice. */
export function seenReply(chatId: string): void {
  if (replyReadyIn !== chatId) return
  replyReadyIn = null
  setStatus('')
}
