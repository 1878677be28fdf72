import { extractUrls } from '#rules/pages/urls'
import { safely } from '#rules/text'
import { markedIn } from '#rules/wire/model-calls'
import { jsonText } from '#tools/live/json-text'
import { type NothingThere, type ToolStatus, toolKinds } from '#tools/look-ups'

/** What tools have found stands in sections, each below the header of its kind. */
const header = /^\[TOOL RESULTS[^\]]*\]\s*/

export const withoutHeader = (section: string): string => section.replace(header, '').trim()

/** Also of what a model has called for by itself. */
const anyHeader = /\[TOOL (?:RESULTS|OUTPUT)[^\]]*\]\s*/g

const sentences: readonly NothingThere[] = Object.values(toolKinds).flatMap(({ nothing }) => nothing)

/** How a section has ended, by its closing sentence: such a sentence never grounds an answer. */
export function sectionStatus33(section: string): ToolStatus {
  const body = withoutHeader(section)
  if (!body) return 'empty'
  return sentences.find(({ says, goesOn }) => (goesOn ? body.startsWith(says) : body === says))?.status ?? 'success'
}

/** The sections that hold anything real: a tool that has found nothing takes nothing from the others. */
export function groundedToolCtx33(toolCtx: string): string {
  return toolCtx
    .split(/(?=\[TOOL RESULTS[^\]]*\])/)
    .map((section) => section.trim())
    .filter((section) => sectionStatus33(section) === 'success')
    .join('\n\n')
}

export function hasRealToolResults33(toolCtx: string): boolean {
  return groundedToolCtx33(toolCtx).length > 80
}

/** What tools have found, as an answer for people: for when no model has made one of it. */
export function formatToolReply(toolCtx: string, userText: string): string {
  const sections = toolCtx
    .split(/(?=\[TOOL RESULTS[^\]]*\])/)
    .map((section) => ({ status: sectionStatus33(section), body: section.replace(anyHeader, '').trim() }))
  const found = sections.flatMap(({ status, body }) => (status === 'success' && readable(body)) || [])
  if (found.length === 0) {
    const isDown = sections.some(({ status }) => status === 'unavailable')
    return isDown ? 'The sources are unreachable right now — please try again in a moment.' : 'Nothing found for that.'
  }
  // On a line of its own an address becomes a link, whatever stands around it.
  const lines = found.join('\n\n').replace(/[ \t](https?:\/\/\S+)/g, '\n$1')
  const text = lines.replace(/^(https?:\/\/\S+)[ \t]+/gm, '$1\n')
  return `**Live results for:** ${userText || 'your request'}\n\n${text.trim()}`
}

function readable(body: string): string {
  return /^[[{]/.test(body) ? safely(() => jsonText(JSON.parse(body) as unknown, 900), '') : body
}

/** What each page and result has said, by what the app has written around them: a page has its address above it, and each result of a search in its second line. */
export function saidByPages(toolCtx: string): { url: string; text: string }[] {
  return markedIn(toolCtx).flatMap(({ above, source, text }) => {
    if (/page$/.test(source)) return extractUrls(above.trim().split('\n').at(-1)!).map((url) => ({ url, text }))
    return text.split('\n\n').flatMap((result) => {
      const [, url] = /^\s*\d+\. .*\n(https?:\S+)\n/.exec(result) ?? []
      return url ? { url, text: result } : []
    })
  })
}
