import { furtherInPage, lvBranch2, taskMeant } from '#browser/carry-out'
import { ownTabOf } from '#browser/chrome/held'
import { pageOf } from '#browser/live/session'
import { readCurrentBrowserPage20 } from '#browser/read-open'
import { browserSays } from '#browser/says'
import { taskAtWork } from '#browser/task/latest'
import { type BrowserIntent, lvDest2, lvResolve2, noteBrowserUse } from '#browser/what-is-wanted'
import { postAssistant20 } from '#chats/post'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { addressesSaid, urlsSaid } from '#rules/asks/address-said'
import { bare } from '#rules/asks/order-words'
import { browserChoiceIn } from '#rules/asks/own-chrome-asks'
import { literal } from '#rules/language/literal'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { profileSaid } from '#rules/pages/browser-profiles'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { nothingDone, say } from '#talk/say'
import { answerFromPage } from '#tools/read-url'
import { isOwnWish } from '#understand/branches/own-wish'
import { is, type Mark, said } from '#wishes/said'

/** Opens, closes and uses the browser beside the chat, when the user says so. A routine may have something done there. */
export async function useBrowser(asked: Asked): Promise<Outcome> {
  const { chat, generation, fromUser } = asked
  const found = generation.browserIntent ?? byWords(asked) ?? ofUnderstanding(asked)
  const intent = { ...found, profile: found.profile ?? profileSaid(asked.text, state.browserProfiles107)?.name }
  if (!fromUser) return doForRoutine(asked, intent)
  const { action, url, rest, order } = intent
  if (action === 'open' && url && (rest || order) && !(await isOwnWish(asked, url))) return { handled: false }
  generation.doing = doingOf(intent)
  if (isForOwnChrome(intent, chat)) {
    const { useOwnChrome } = await import('#browser/chrome/drive')
    const outcome = await useOwnChrome(intent, chat, asked.text, generation.controller.signal)
    noteBrowserUse(chat)
    generation.doing = undefined
    return outcome
  }
  await lvBranch2(intent, chat)
  generation.doing = undefined
  return { handled: true }
}

/** Nobody looks at a page that merely opens by itself. */
async function doForRoutine({ text, chat, generation }: Asked, intent: BrowserIntent): Promise<Outcome> {
  const { action, url, urls = [], rest, order, browserChoice, profile } = intent
  const { origin107 } = chat.messages.find(({ id20 }) => id20 && id20 === generation.messageId20) ?? {}
  if (origin107 !== 'scheduled' || action !== 'open' || !url || !(rest || order)) return nothingDone
  const card = await postAssistant20(chat, '')
  await late.lvStartTask5([url, ...urls.slice(1)], card, text, { chat, browserChoice, profile, origin: 'scheduled' })
  return { handled: true }
}

/** Whoever is at work there goes on there, unless they say otherwise. */
function isForOwnChrome(intent: BrowserIntent, chat: Chat): boolean {
  const { browserChoice, action, again } = intent
  if (browserChoice || again) return browserChoice === 'mychrome'
  return action === 'open' && ownTabOf(chat.id) !== null && pageOf(chat.id) === null && !taskMeant(intent, chat)
}

function doingOf({ action, url, search }: BrowserIntent): string {
  if (action !== 'open') return 'Using the browser…'
  return `Opening ${search ? 'the browser' : lvHost102(lvNormUrl102(url)) || 'the page'}…`
}

/** What the order itself says beyond doubt, as in "Scroll down". */
function byWords({ text, chat }: Asked): BrowserIntent | null {
  const intent = lvResolve2(text, chat)
  return intent?.action === 'open' || intent?.action === 'use' ? intent : null
}

/** A model has read the message. It names sites better than words do, but opens nothing that is no address. */
function ofUnderstanding({ text, chat, understanding }: Asked): BrowserIntent {
  const { lifecycle, browser } = understanding
  const chosen = browserChoiceIn(text)?.choice ?? lifecycle?.browserChoice ?? browser?.choice
  const browserChoice = choices.find((one) => one === chosen)
  const use = (does: 'close' | 'hide' | 'switch'): BrowserIntent => ({ ...none, action: 'use', order: { does } })
  const named = [browser?.urls, lifecycle?.urls, lifecycle?.url, browser?.url, urlsSaid(text)]
  // As they were named: a site without "https" is opened without encryption too, where it has none.
  // A model may write beside it what is wanted there: "ebay.com: used trailers".
  const sites = named.flat().flatMap((site = '') => (lvNormUrl102(site) ? [site] : addressesSaid(site ?? '')))
  const urls = sites.filter((site, at) => at === sites.findIndex((other) => lvNormUrl102(other) === lvNormUrl102(site)))
  const url = urls[0] ?? lvDest2(text, chat)
  if (lifecycle?.action === 'stop' && taskAtWork(chat.id)) return { ...none, action: 'use', stops: true }
  if (lifecycle?.action === 'close') return use('close')
  if (lifecycle?.action === 'minimize') return use('hide')
  if (lifecycle?.action?.startsWith('switch') && !url) return use('switch')
  const rest = lifecycle?.instruction ?? browser?.instruction
  // What is to be done, and nowhere else: in the page that is open.
  if (!url && rest && pageOf(chat.id)) return { ...none, action: 'use', rest, browserChoice }
  // "The website of the city library" has to be found first.
  const sought = lifecycle?.url ?? ''
  const search = !url && said(sought).pieces.some((piece) => !is(piece, ...unnamed)) ? sought : undefined
  return { ...none, url, urls, rest, browserChoice, ...(search && { search }) }
}
const unnamed: readonly Mark[] = ['little', 'it', 'site', 'browser', 'page', 'open', 'window', 'end', 'please']

const choices: readonly BrowserIntent['browserChoice'][] = ['mychrome', 'cloud']
const none: BrowserIntent = { action: 'open', url: '', question: '' }

const asksTitle =
  /^(?:(?:what(?:'s| is)|tell me|show me) (?:the )?(?:page )?title(?: of (?:this|the|that) (?:open )?(?:page|site|website|tab))?|wie (?:heisst|lautet) (?:der titel (?:dieser|der) )?(?:diese |die )?seite|(?:cual es|que) (?:el )?titulo (?:tiene |de )?(?:esta|la) pagina)$/

/** The answer comes from the page as it stands now, whatever was read there before. */
export async function answerFromOpenPage({
  text,
  said,
  chat,
  generation,
  understanding,
  background,
}: Asked): Promise<Outcome> {
  const { signal } = generation.controller
  generation.doing = 'Reading the open page…'
  const page = await readCurrentBrowserPage20(chat, signal)
  noteBrowserUse(chat)
  const { url = '' } = understanding
  // Nobody has to think about that.
  if (page?.title && asksTitle.test(bare(text))) {
    generation.doing = undefined
    return say(chat, browserSays(said)('titled', { title: literal(page.title) }), { outsideText: true })
  }
  const answer = page
    ? await answerFromPage(chat, text, page)
    : await late.readUrlDeterministic20?.(chat, url, text, { signal })
  generation.doing = undefined
  if (!page || !answer || background) return answer
  const { note, lookFurther } = furtherInPage(text, chat)
  return { ...answer, note: `${answer.note} ${note}`, lookFurther }
}
