/*
 * Moves a list of addresses at the end of a message from its text to its sources, in place, or
 * leaves both alone.
 */
import type { Source } from '#chats/messages/message-fields'
import type { Message } from '#core/records'
import { extractUrls } from '#rules/pages/urls'

const heading = /^\s*(?:sources?|references?):?\s*$/i

/** Takes a list of sources that a model has written below its answer out of the text, to be shown as sources are. */
export function parseInlineSources114(answer: Message): void {
  if (answer.sources?.length || !answer.content?.includes('http')) return
  const lines = answer.content.split('\n')
  // The last filled line without an address has to be the heading, so closing words below the list
  // keep it in the text.
  const head = lines.findLastIndex((line) => line.trim() !== '' && !/https?:\/\//i.test(line))
  const sources = lines.slice(head + 1).flatMap(readSource)
  if (head < 0 || sources.length === 0 || !heading.test(lines[head]!)) return
  answer.sources = sources.map((source, index) => ({ n: index + 1, ...source, isWritten: true }))
  answer.content = lines.slice(0, head).join('\n').trimEnd()
}

function readSource(line: string): Source[] {
  const [url] = extractUrls(line)
  if (!url) return []
  const [before = '', after = ''] = line.split(url, 2)
  // Of "- [Mercury](address)" this leaves "- [Mercury]()": the bullet goes first, then the
  // brackets, and "Mercury" remains.
  const title = `${before}${after.replace(/^[.,;]+/, '')}`
    .replace(/^\s*(?:\[\d+\]|[-*•\d]+[.)\]]?)\s*/, '')
    .replace(/[[\]()]/g, '')
    .trim()
    .replace(/^[-–—:]\s*/, '')
    .trim()
  return [{ url, title: title || url }]
}
