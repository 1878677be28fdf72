import { faultIn } from '#builder/check/check-file'
import { transitionConversationState20 } from '#builder/conversation'
import { freshBuildJob33 } from '#builder/plan/builds-with-plan'
import { lastSaid } from '#chats/messages/latest-answer'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { stretches } from '#rules/answers/fences'
import { missingRefs } from '#rules/builds/missing-files'

const ENTRY = 'index.html'

/** The page that an answer holds as code, where it needs no other file; else nothing. */
export function pageIn(answer: string): string {
  const pages = stretches(answer).flatMap(({ fenced, text }) => {
    const page = fenced ? text.replace(/^```.*\n/, '').replace(/\n?```\s*$/, '') : ''
    return /^\s*<(?:!doctype html|html)\b/i.test(page) ? page.trim() : []
  })
  const [page = ''] = pages
  const isWhole = pages.length === 1 && !faultIn(ENTRY, page) && missingRefs(ENTRY, page, () => false).length === 0
  return isWhole ? page : ''
}

/** “Yes, build it”, below a page that was only written: it is there already, and becomes the app. False where it isn't. */
export async function takeWritten(chat: Chat, said: string, wish: string): Promise<boolean> {
  const { content = '', options104 } = lastSaid(chat) ?? {}
  const isOffered = options104?.options.some(({ text }) => text === said.trim())
  const page = isOffered ? pageIn(content) : ''
  if (!page || chat.buildJob) return false
  const job = freshBuildJob33({
    files: { [ENTRY]: page },
    written20: { [ENTRY]: Date.now() },
    manifest: [{ path: ENTRY, desc: wish }],
    ...{ specText20: wish, status: 'done', startedAt: Date.now() },
  })
  transitionConversationState20(chat, { holdBuilds: false, stage: 'BUILDING', holdRequest20: null })
  Object.assign(chat, { build: true, buildJob: job })
  save(chat)
  await late.postBuildCompletion?.(chat, job)
  return true
}
