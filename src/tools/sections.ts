import { type NothingThere, type ToolStatus, toolKinds } from '#tools/kinds'

/** What tools have found stands in sections, each below the header of its kind. */
const header = /^\[TOOL RESULTS[^\]]*\]\s*/

const sentences: readonly NothingThere[] = Object.values(toolKinds).flatMap(({ nothing }) => nothing)

/** How a section has ended, by its closing sentence: such a sentence never grounds an answer. */
export function sectionStatus33(section: string): ToolStatus {
  const body = section.replace(header, '').trim()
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
