import { mayBeForPage } from '#browser/trigger'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { timeIn } from '#rules/asks/reminder-asks'
import { extractUrls } from '#rules/pages/urls'
import { anyOf } from '#rules/phrases'
import { commitmentLike20, ensureConversationState20 } from '#talk/conversation'
import { asksAboutBuild } from '#understand/build-questions'
import { maySpeakOfBuild } from '#understand/build-words'
import { hasFeatures, maySpeakOfFeature, speaksOfChange } from '#understand/features'
import { holdsFiles } from '#understand/file-orders'
import { synthUnderstanding20, vaultSecondLook176 } from '#understand/pre-checks'
import type { Situation } from '#understand/prompt'
import type { Intent } from '#wishes/intents'

const talk: readonly Intent[] = ['chat', 'question', 'general_task', 'url_read', 'browser_lifecycle']

/** What is kept is done at once. Only a message that points back at it may go on with it. */
const keeps: readonly Intent[] = [
  'goal_action',
  'tracked_action',
  'note_action',
  'idea_action',
  'meeting_action',
  'log_action',
  'datetime',
  'schedule_reminder',
  'schedule_action',
]
const pointsBack = new RegExp(
  `${
    anyOf(
      `it, its, it's, that, that's, this, these, those, them, they, he, she, his, her, there, one, ones, my, mine, instead, again, also, too, last,
      es, das, dies, diese, dieser, dieses, den, ihn, ihm, ihr, sie, mein, meine, meinen, dort, nochmal, auch, letzte, letzten, eso, esto, ese, esa, lo,
      mi, mis, también, último, última, ça, ce, cela, cette, mon, ma, mes, aussi, dernier, dernière`,
    ).source
  }|[它这那个]|それ|これ`,
  'i',
)
const isOfItsOwn = (text: string) => /\S\s+\S+\s+\S.*[?？]\s*$/s.test(text) && !pointsBack.test(text)

/** Each is a sign that a message may want more than an answer. A feature that waits for a reply has its row here. */
const signs: ((now: Situation) => unknown)[] = [
  ({ text }) => !text.trim() || text.trim().startsWith('/'),
  ({ files }) => files.length > 0,
  ({ text, chat }) => speaksOfChange(text) && holdsFiles(chat),
  ({ text, chat }) =>
    chat.projectId ||
    ((chat.build || Object.keys(chat.buildJob?.files ?? {}).length > 0) && !asksAboutBuild(text, chat)),
  ({ text, chat }) => {
    const { stage, stagedPlan20, pendingTerminal20, hasAsked, lastUnderstanding20 } = ensureConversationState20(chat)
    const before = lastUnderstanding20?.intent
    const isOfBuild = asksAboutBuild(text, chat)
    const wasTalk =
      isOfBuild || !before || talk.includes(before) || (keeps.includes(before) && isOfItsOwn(text) && !timeIn(text))
    return (stage !== 'LISTENING' && !isOfBuild) || stagedPlan20 || pendingTerminal20 || hasAsked || !wasTalk
  },
  ({ chat }) => chat.pendingSkill20,
  () => late.lvCodeWaitMarker107?.(),
  ({ chat }) => late.lvAskWaitForChat76?.(chat.id),
  ({ text, chat }) => mayBeForPage(text, chat),
  ({ chat }) => late.vaultModelWaitForChat87?.(chat.id) || late.apiVaultWaitForChat88?.(chat.id),
  // Something is to be done with it, and a page that is only asked about has been read by now.
  ({ text }) => extractUrls(text).length > 0,
  ({ text }) => maySpeakOfFeature(text) || vaultSecondLook176(text),
  ({ text, chat }) =>
    hasFeatures() && (text.trim().length > 200 || commitmentLike20(text) || meansByItself(text, chat)),
]

/** "Write about my favourite game" has words of an order to build, and none is given. */
function meansByItself(text: string, chat: Chat): boolean {
  const intent = synthUnderstanding20(text, chat)?.understanding.intent
  return intent !== undefined && (intent !== 'build_request' || maySpeakOfBuild(text))
}

/** "2+2" needs no model to tell what it is. In any doubt one is asked. */
export function isPlainChat(now: Situation): boolean {
  return guard('Looking for a plain message', () => !signs.some((sign) => sign(now)), false)
}
