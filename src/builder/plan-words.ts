/*
 * Turns a plan into the text a user reads: the requirements behind it, its files, and what was
 * left out with the reason. The builders of optional sections return '' when they have nothing to
 * show and otherwise bring their own leading blank line, so callers can append them without a
 * check.
 */
import type { BuildSpec } from '#builder/requirements'
import type { DroppedFile, StagedPlan } from '#builder/staged'
import { isRecord } from '#rules/record'
import { safely, textOf } from '#rules/text'

const mostClaims = 12

/** What a plan was drawn from, as its reader sees it. */
export function specLinesText75(spec: Pick<BuildSpec, 'requirements'> | null | undefined): string {
  // A spec of unexpected shape yields '' and doesn't keep the plan from being shown.
  return safely(() => {
    const claims = (spec?.requirements ?? []).map(({ claim }) => textOf(claim).trim()).filter(Boolean)
    if (claims.length === 0) return ''
    // With 14 claims, 12 are listed and the last line says "and 2 more points"; with 13 it says "1
    // more point".
    const more = claims.length - mostClaims
    const lines = claims.slice(0, mostClaims).map((claim) => `- ${claim}`)
    if (more > 0) lines.push(`- and ${more} more point${more === 1 ? '' : 's'} from what you told me.`)
    return `\n\nWhat I'm building from:\n${lines.join('\n')}`
  }, '')
}

export function planMessage75(
  head: string,
  spec: Pick<BuildSpec, 'requirements'> | null | undefined,
  files: string,
  tail: string,
): string {
  const known = specLinesText75(spec)
  // The heading "The plan:" only appears when requirements stand before it; otherwise the files
  // follow the head directly.
  return `${head}${known ? `${known}\n\nThe plan:` : ''}\n${files}${tail}`
}

export function fileLines(files: readonly ({ path?: string; desc?: string } | string)[]): string {
  return files
    .map((file) => (typeof file === 'string' ? { path: file, desc: '' } : file))
    .map(({ path = '', desc }) => (desc ? `- ${path} - ${desc}` : `- ${path}`))
    .join('\n')
}

/** Why a file was left out, where nothing else is known. */
export const noEvidence = 'no evidence in your request'

/** What was left out of a plan, for the reader and for the buttons that put it back. */
export function planDropped54(plan: Pick<StagedPlan, 'dropped32'> | null | undefined): DroppedFile[] {
  // Stored data may hold something other than a list here, which then counts as nothing dropped.
  const dropped: unknown[] = Array.isArray(plan?.dropped32) ? plan.dropped32 : []
  return dropped
    .map((entry) => {
      // An entry may also be a bare path, which then gets the default reason. Entries without a
      // path are filtered out below.
      const { path, reason } = isRecord(entry) ? entry : { path: entry, reason: '' }
      return { path: textOf(path), reason: textOf(reason) || noEvidence }
    })
    .filter(({ path }) => path)
}

export function planDroppedText54(plan: Pick<StagedPlan, 'dropped32'> | null | undefined): string {
  const lines = planDropped54(plan).map(({ path, reason }) => `Left out: ${path} — ${reason}`)
  return lines.length > 0 ? `\n\n${lines.join('\n')}` : ''
}
