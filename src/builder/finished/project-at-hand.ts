import { isBuilding } from '#builder/job/lock'
import { hasProject } from '#builder/plan/requirements'
import { questionOf } from '#chats/message'
import { isAnswer } from '#chats/messages/latest-answer'
import type { Chat, Message } from '#core/records'
import { isFileNamedIn } from '#files/name-and-size-asked'
import { says } from '#wishes/said'

declare module '#core/records' {
  interface Message {
    /** It told something of a project that came as an archive. */
    ofArchive?: true
    /** It told something of the files that were built here. */
    ofBuild?: true
  }
}

/** A message that brings a project as an archive, or hands one back. */
export const isOfArchive = ({ files, changedFile }: Message): boolean =>
  Boolean(files?.some(({ zipKey }) => zipKey) || (changedFile && /\.zip$/i.test(changedFile.name)))

/** Which project a chat speaks of: the one that was built here, or one that came as an archive since. */
export function projectAtHand(chat?: Chat): 'build' | 'archive' | null {
  if (!chat) return null
  const last = isBuilding(chat) ? null : chat.messages.findLast((one) => one.buildDone || isOfArchive(one))
  if (last && !last.buildDone) return 'archive'
  return hasProject(chat) ? 'build' : null
}

/** The build was told of last, so that "it" means it, also after "take it offline". */
export function isToldLast(chat: Chat): boolean {
  const name = chat.buildJob?.projectName?.toLowerCase()
  const isAboutIt = ({ ordered = '' }: Message) =>
    /^```library\n\s*\|/.test(ordered) ||
    (ordered.startsWith('```library') && Boolean(name) && ordered.toLowerCase().includes(name!))
  // "What does this app do?": after that, too, it is what is put online.
  const isAsked = (one: Message) => says(questionOf(chat, one)?.content ?? '', 'app')
  const last = chat.messages.findLast((one) => isAnswer(one) && !isAboutIt(one) && (one.buildDone || !isAsked(one)))
  return Boolean(last?.buildDone || last?.ofBuild)
}

/** Whether a text names a file of the project that its chat speaks of. */
export function namesFile(text: string, chat: Chat): boolean {
  const sent = chat.messages.findLast(({ files }) => files?.some(({ zipKey }) => zipKey))?.files ?? []
  const paths =
    projectAtHand(chat) === 'archive'
      ? sent.flatMap(({ zipManifest = [] }) => zipManifest.map(({ name }) => name))
      : Object.keys(chat.buildJob?.files ?? {})
  return paths.some((path) => /\.\w+$/.test(path) && isFileNamedIn(text, path))
}
