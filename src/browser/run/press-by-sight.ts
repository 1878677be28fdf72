import { pictureOf } from '#browser/run/shot'
import { chatOf, type PlannedStep, type Run, type Snapshot } from '#browser/task/task-record'
import type { BrowserTask } from '#chats/browser-cards'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { parseModelJson } from '#rules/answers/replies'
import { recordOf } from '#rules/record'
import { cut } from '#rules/text'
import type { PageElement } from '#rules/wire/live-view-routes'

/** For what has no control that could be named: maps, games, drawings. A model looks at the picture of the page. */

export type Seen = { found: true; x: number; y: number; count: number } | { found: false; reason?: string }

/** Asks a model about a picture: its words, or null when nobody could look. */
export type Look = (image: string, question: string) => Promise<string | null>

/** Where on the page a thing is. Never a guess. */
export async function lvLocateBySight10(
  task: BrowserTask,
  description: string,
  { viewport }: Pick<Snapshot, 'viewport'>,
  look: Look,
  signal?: AbortSignal,
): Promise<Seen> {
  const thing = description.trim()
  if (!thing || !task.sessionId) return { found: false }
  const picture = await pictureOf(task, signal)
  if (typeof picture === 'string') return { found: false, reason: picture }
  const { w, h } = viewport?.w && viewport.h ? viewport : picture
  if (!w || !h) return { found: false, reason: 'no page size' }
  const shape = '{"found":true,"x":<0-1000>,"y":<0-1000>,"count":<how many matching things are visible>}'
  const question = `Look at this screenshot of a web page. Find: ${thing}. Reply with JSON only: ${shape} — x and y are the centre of the best match on a 0-1000 scale across the whole image. If it is not visible, reply exactly {"found":false}. No other text.`
  const answer = await look(picture.image, question).catch(() => null)
  return answer === null ? { found: false, reason: 'vision unavailable' } : readPlace(answer, w, h)
}

export function readPlace(answer: string, w: number, h: number): Seen {
  const { found, x, y, count } = recordOf(parseModelJson(answer))
  if (found === false) return { found: false }
  const isOnPage = [x, y].every((at) => typeof at === 'number' && at >= 0 && at <= 1000)
  if (found !== true || !isOnPage) return { found: false, reason: 'vision gave no coordinates' }
  const at = (place: unknown, length: number) => Math.round((Number(place) / 1000) * length)
  return { found: true, x: at(x, w), y: at(y, h), count: typeof count === 'number' ? count : 1 }
}

/**
 * A step that was planned by what is to be seen becomes a click: on the control that is there, so that it is judged by its
 * own label, or on the bare point where the page has none.
 */
export async function stepBySight(message: Message, run: Run, step: PlannedStep, page: Snapshot): Promise<PlannedStep> {
  const description = step.description || step.why || ''
  const look: Look = async (image, question) => {
    const asking = { chat: chatOf(message), signal: run.stop.signal }
    const result = await late.answerWithVision?.([{ url: image }], question, asking)
    return result?.ok ? result.text : null
  }
  const seen = await lvLocateBySight10(message.lvTask!, description, page, look, run.stop.signal)
  if (!seen.found) {
    const reason = seen.reason ? ` (${seen.reason})` : ''
    throw new Error(`could not see "${cut(description || 'the target', 80)}" on the page${reason}`)
  }
  const control = controlAt(page, seen)
  return control ? { action: 'click', element: control.i } : { ...step, description, point: { x: seen.x, y: seen.y } }
}

/** The smallest: a card may be a link as a whole, and have a button in it. */
function controlAt({ elements }: Snapshot, { x, y }: { x: number; y: number }): PageElement | undefined {
  const isThere = (one: PageElement) => Math.abs(one.x - x) <= one.w / 2 && Math.abs(one.y - y) <= one.h / 2
  return elements
    .filter((one) => one.interactable && one.w > 0 && isThere(one))
    .sort((one, other) => one.w * one.h - other.w * other.h)[0]
}
