import { createChat } from '#chats/chat'
import { typedText } from '#chats/writing/composer'
import { VexoraActivity102 } from '#core/done-by-itself'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { FeedDraft } from '#core/records'
import { isAnyTurnRunning } from '#core/running'
import { readyToSay } from '#core/says'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { recheckDraft149 } from '#memory/facts/whether-to-tell'
import { isWriting, regenerateFeed104 } from '#memory/feed/feed-writing'
import {
  acceptQueue104,
  pendingQueue104,
  runScaffoldPass104,
  type ScaffoldContext,
  skipQueue104,
  suggestionFor,
} from '#memory/feed/suggestions'
import { longest, timeframeEnded104 } from '#memory/goals/goals'
import { dayFor } from '#memory/log/days'
import { lifeLog98List } from '#memory/log/life-log'
import { memorySays } from '#memory/says'
import { hasUsableNetwork } from '#relay/connection'
import { tellingOf } from '#rules/language/languages'
import type { DeliveryFormat } from '#rules/records/life-records'
import { cut, oneLine } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'

/** What the Feed does by itself, in a quiet moment. Nothing of it rings, and once it's off none of it happens. */

declare module '#core/records' {
  interface Message {
    /** The Feed has brought it: "stop it" below means the Feed. */
    ofFeed?: true
  }
}

const againAfter = 900_000
const restMs = 600_000
/** Whoever hasn't read these needs no more. */
const mostUnread = 8

let timer: ReturnType<typeof setTimeout> | undefined

export async function runProactivePassOnce104(): Promise<void> {
  clearTimeout(timer)
  // The page may stay open for days.
  timer = setTimeout(() => void runProactivePassOnce104(), againAfter)
  if (state.feed104.isOff || document.hidden) return
  guard('Looking for suggestions', findSuggestions, undefined)
  if (!typedText() && !isAnyTurnRunning()) {
    await guard('Asking about goals whose time is up', askAboutEndedGoals, undefined)
  }
  if (!areNotesDue()) return
  state.feed104.lastTry = Date.now()
  await regenerateFeed104()
}

/** Those that wait are looked for anew, so that what no longer holds is gone, and nothing stands there twice. */
export function findSuggestions(): void {
  const { feed104: feed } = state
  const former = feed.queue
  feed.queue = former.filter(({ status }) => status !== 'pending')
  runScaffoldPass104(feed, context())
  const same = (one: FeedDraft) => [one.scaffold, one.subjectKey, one.dayKey, one.title].join('\n')
  const waiting = new Map(pendingQueue104({ ...feed, queue: former }).map((draft) => [same(draft), draft]))
  feed.queue = feed.queue.map((draft) => (draft.status === 'pending' && waiting.get(same(draft))) || draft)
  if (feed.queue.length === former.length && feed.queue.every((draft) => former.includes(draft))) return
  save()
}

function context(): ScaffoldContext {
  const entries = guard('Reading the life log', lifeLog98List, [])
  return {
    goals: state.goals104.list,
    tracked: state.tracked104.list,
    mirror: guard('Reading what is planned', () => late.schedulerMirrorRead20?.() ?? [], []),
    lifeLog: entries.map((entry) => ({ ...entry, at: entry.ts })),
    nowMs: Date.now(),
  }
}

/**
 * Once a day, for those who have said what it is to cover or have asked for notes before. In the middle of a talk they
 * would cost its next answer: a model at home would have to read all of it anew.
 */
function areNotesDue(): boolean {
  const { brief, lastGen, lastTry, posts } = state.feed104
  const unread = posts.filter(({ seen }) => !seen).length
  // A phone that saves data saves its battery as well.
  const savesData = (navigator as { connection?: { saveData?: boolean } }).connection?.saveData === true
  const isWanted = Boolean(brief || lastGen) && unread < mostUnread && Date.now() - Math.max(lastGen, lastTry) >= DAY_MS
  const isTalking = Date.now() - (openChat()?.updated ?? 0) < restMs
  return isWanted && !isTalking && !savesData && hasUsableNetwork() && !isWriting()
}

/** Sends a suggestion into the open chat. Gives a sentence for the user when it could not. */
export async function deliverQueueItem104(draft: FeedDraft, format: DeliveryFormat): Promise<string> {
  const { feed104: feed } = state
  const why = recheckDraft149(draft, context())
  if (why) {
    // A goal was muted, not this kind of suggestion.
    skipQueue104(feed, draft, why === 'preferences' ? 'moot' : why)
    save()
    return 'That note is out of date now — skipped.'
  }
  const chat = openChat() ?? state.chats[createChat()] ?? null
  await readyToSay(chat)
  const [title, body] = [draft.title, draft.body].map((told) => (chat ? suggestionFor(chat, told) : told)) as [
    string,
    string,
  ]
  const text = format === 'text' || format === 'options' ? `${title}\n\n${body}` : body
  const message = await late.postDelivery149?.(chat, { title, body: text, format })
  if (!message) return 'That note could not be sent just now.'
  message.ofFeed = true
  // "Yes, done" is then said of that promise.
  const promise = context().mirror.find(({ localId, workerId }) => [localId, workerId].includes(draft.subjectKey))
  if (promise?.localId) message.reminderId = promise.localId
  acceptQueue104(feed, draft, format)
  save()
  return ''
}

/** One question for each date of a goal, and only once it stands in a chat. */
async function askAboutEndedGoals(): Promise<void> {
  const chat = openChat()
  if (!chat || isTemporary(chat)) return
  const ended = state.goals104.list.filter(
    (goal) => !goal.parentId && timeframeEnded104(goal, Date.now()) && goal.timeframeEndNoted149 !== goal.timeframe,
  )
  for (const goal of ended) {
    const { id, title, timeframe } = goal
    // The name may be a whole order, and a press says nothing but what stands on the button.
    const order = (change: object) => ({ order: { intent: 'goal_action', goal104: { goal: id, ...change } } })
    const name = cut(oneLine(title), longest.title)
    const telling = tellingOf('', chat.messages) || title
    await readyToSay(telling)
    const says = memorySays(telling)
    const options = [
      {
        label: says('goalEndedDone'),
        text: says('goalEndedDoneSays', { title: name }),
        ...order({ action: 'complete' }),
      },
      ...['week', 'month'].map((period) => ({
        label: says('goalEndedExtend', { period }),
        text: says('goalEndedExtendSays', { title: name, period }),
        ...order({ action: 'extend', period }),
      })),
    ]
    const body = says('goalEnded', { title, day: dayFor(telling, timeframe) })
    const message = await late.postDelivery149?.(chat, { body, format: 'options', options })
    if (!message) continue
    message.ofFeed = true
    goal.timeframeEndNoted149 = timeframe
    save()
    const line = `Time ran out for "${title}" — asked whether it is done or needs more time`
    VexoraActivity102.record('routine', line, chat.id)
  }
}
