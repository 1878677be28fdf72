import { messageKey } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { addNotice } from '#kit/notices'

export type Vote = 'up' | 'down' | ''

export const voteKey176 = (message?: Message | null): string => (message ? messageKey(message) : '')

/** The chat holds the votes, so they outlast whatever makes its messages anew. */
export function voteFor176(chat: Chat | null | undefined, message: Message): Vote {
  const votes = chat?.votes176
  const key = voteKey176(message)
  const kept = votes && Object.hasOwn(votes, key) ? votes[key] : undefined
  return isVote(kept) ? kept : isVote(message.vote63) ? message.vote63 : ''
}

/** Anything but "up" and "down" takes the vote away. Answers what stands afterwards. */
export function setVote176(chat: Chat | null, message: Message | null, vote: string): Vote {
  const key = voteKey176(message)
  if (!key || !chat || !message) return ''
  chat.votes176 = { ...chat.votes176 }
  if (isVote(vote)) {
    chat.votes176[key] = vote
    message.vote63 = vote
    return vote
  }
  delete chat.votes176[key]
  delete message.vote63
  return ''
}

function isVote(value: unknown): value is 'up' | 'down' {
  return value === 'up' || value === 'down'
}

/** A word beside the reactions, gone before it's in the way. */
export function showVoteToast176(text: string): void {
  const note = document.createElement('div')
  note.className = 'react-toast173'
  note.setAttribute('role', 'status')
  note.textContent = text
  addNotice(note)
  setTimeout(() => note.remove(), 1600)
}
