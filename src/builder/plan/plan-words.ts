import { shown } from '#builder/delivery/names-in-text'
import type { BuildSpec } from '#builder/plan/requirements'
import type { DroppedFile, StagedPlan } from '#builder/plan/shown-plan'
import type { BuilderSays } from '#builder/says'
import type { Message } from '#core/records'
import { thingWanted } from '#rules/builds/names'
import { literal } from '#rules/language/literal'
import { isRecord } from '#rules/record'
import { shorten, textOf } from '#rules/text'
import { said } from '#wishes/said'

const longestWish = 240
/** The user has just said it. */
const longestRepeated = 60
/** Some models tell it of somebody else. */
const toldOfUser =
  /^(?:the )?user (?:wants|needs|would like|asks for)(?: (?:me |us )?to (?:build|create|make|have|get))?(?: them)? /i

/** "Make me a quiz" and "I need a quiz" are no names for a thing. */
const isOrder = (text: string) => {
  const marks = said(text).pieces[0]?.marks
  return (['build', 'make', 'please', 'own'] as const).some((mark) => marks?.has(mark))
}

/** What is to be built, in words that the user can say yes to. `name` is what the plan calls it. */
export function wishIn(
  spec: Pick<BuildSpec, 'requirements' | 'what_user_wants'>,
  { want = '', name = '' }: { want?: string; name?: string | undefined } = {},
): string {
  const told =
    thingWanted((want || spec.what_user_wants).trim().replace(toldOfUser, '')) ||
    (spec.requirements[0]?.claim ?? 'an app')
  const isNamed = name && (told.length > longestRepeated || isOrder(told))
  return literal(shorten(isNamed ? name : told, longestWish)).replace(/[.!。]+$/, '')
}

const mostClaims = 12

/** The files of a plan, and what it was drawn from, for whoever asks. */
export function planDetails(
  { files, dropped32 }: Pick<StagedPlan, 'files' | 'dropped32'>,
  { requirements }: Pick<BuildSpec, 'requirements'>,
  words: BuilderSays,
  missing: readonly string[] = [],
): NonNullable<Message['details']> {
  const claims = requirements.map(({ claim }) => `- ${literal(claim)}`)
  const more = claims.length - mostClaims
  const parts = [
    fileLines(files),
    claims.length > 1 && `${words('stage.fromYou')}\n${claims.slice(0, mostClaims).join('\n')}`,
    more > 0 && `- ${words('stage.more', { count: more })}`,
    missing.length > 0 && words('stage.myChoice', { what: missing.map(literal).join('; ') }),
    ...planDropped54({ dropped32 }).map(({ path, reason }) =>
      words('stage.leftOut', {
        path: shown(path),
        why: reason === noEvidence ? words('stage.noReason') : literal(reason),
      }),
    ),
  ]
  return { title: words('stage.files', { count: files.length }), text: parts.filter(Boolean).join('\n\n') }
}

export function fileLines(files: readonly ({ path?: string; desc?: string } | string)[]): string {
  return files
    .map((file) => (typeof file === 'string' ? { path: file, desc: '' } : file))
    .map(({ path = '', desc }) => (desc ? `- **${shown(path)}**: ${literal(desc)}` : `- **${shown(path)}**`))
    .join('\n')
}

/** Why a file was left out, where nothing else is known. */
export const noEvidence = 'no evidence in your request'

/** What was left out of a plan, for the reader and for the buttons that put it back. */
export function planDropped54(plan: Pick<StagedPlan, 'dropped32'> | null | undefined): DroppedFile[] {
  const dropped: unknown[] = Array.isArray(plan?.dropped32) ? plan.dropped32 : []
  return dropped
    .map((entry) => {
      const { path, reason } = isRecord(entry) ? entry : { path: entry, reason: '' }
      return { path: textOf(path), reason: textOf(reason) || noEvidence }
    })
    .filter(({ path }) => path)
}
