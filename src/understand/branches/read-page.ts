import { howToLookFurther, lvBranch2 } from '#browser/carry-out'
import { siteAsked } from '#browser/errands'
import { withoutPasted } from '#chats/others-words'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { state } from '#core/state'
import { hostOf } from '#render/links'
import { urlsSaid } from '#rules/asks/address-said'
import { isBareUrlTurn } from '#rules/asks/page-wanted'
import { detectVideoExplain } from '#rules/asks/video-asks'
import { tellingOf } from '#rules/language/languages'
import { profileSaid } from '#rules/pages/browser-profiles'
import { productNamed } from '#rules/pages/product-pages'
import { normalizeUrl, withoutAddresses } from '#rules/pages/urls'
import { cut } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { hasService } from '#tools/outside/sources'
import { verifiedLookup106 } from '#tools/search/verified-pages'
import { readVideoPage } from '#tools/search/video-page'
import { leaveClosed } from '#tools/unreadable-pages'
import { isOwnWish } from '#understand/branches/own-wish'
import { isOfPaste } from '#understand/place-read'
import { mayOpenGiven } from '#wishes/answers'
import { isToldAsOrder } from '#wishes/told'

/** The answer comes from what the page says, or says why it couldn't be read. */
export async function readPage(asked: Asked): Promise<Outcome> {
  const { text, chat, understanding, generation } = asked
  const address = urlsSaid(text)[0] ?? understanding.url
  if (!address || !late.readUrlDeterministic20) return { handled: false }
  const { productCheck } = understanding.browser ?? {}
  const named = normalizeUrl(address)
  // "Until when is it open? sauna.example" may come in two parts.
  const sent = chat.messages.findLast(({ role }) => role === 'user')
  const whole = sent?.content ?? text
  const own = sent ? withoutPasted(sent) : text
  if (own.includes(address) && !understanding.mayAct && !mayOpenGiven(address, own))
    return leaveClosed(named, own, tellingOf(withoutAddresses(own), chat.messages))
  // Whoever names the shop alone means the product that was read there before.
  const isShop = productCheck && URL.canParse(named) && new URL(named).pathname === '/'
  const url = (isShop && verifiedLookup106(named, text)) || named
  const product = productCheck && productNamed(text, url)
  generation.doing = `Reading ${hostOf(url)}…`
  if (detectVideoExplain(text) && hasService('ostrel')) return tellOfVideo(asked, url)
  // What is asked of a site seldom stands on its first page.
  // Only the browser has the sign-ins that somebody names.
  const site = siteAsked(text) || (profileSaid(text, state.browserProfiles107) && url)
  if (site && (await canHand(asked))) {
    const isOwn = await isOwnWish(asked, site)
    if (isOwn) await findOutThere(asked, site)
    if (isOwn || isToldAsOrder(text)) return { handled: isOwn }
  }
  const { signal } = generation.controller
  const read = await late.readUrlDeterministic20(chat, url, text, { ...(product && { product }), productCheck, signal })
  const { forBrowser } = read
  const isHanded = forBrowser && !generation.stopped && (await handToBrowser(asked, url, forBrowser))
  const mayLeadOn = !isHanded && read.leadsOn && !isBareUrlTurn(whole) && !isOfPaste(asked) && (await canHand(asked))
  generation.doing = undefined
  if (isHanded) return { handled: true }
  if (!mayLeadOn) return read
  const note = `${read.note} ${howToLookFurther('open', named)}`
  return { ...read, note, lookFurther: () => findOutThere(asked, named) }
}

/** Its pictures are looked at where the answer is made. Its page says at best what it is called. */
async function tellOfVideo({ generation }: Asked, url: string): Promise<Outcome> {
  const { signal } = generation.controller
  const page = await guard('Reading about a video', () => readVideoPage(url, { signal }), null)
  generation.doing = undefined
  return {
    handled: false,
    ...(page && { findings: { text: untrusted(page.text, 'web'), sources: [], steps: [] } }),
  }
}

/** The browser opens the site, presses and reads, and asks before anything leaves it. */
async function findOutThere({ text, chat, generation }: Asked, site: string): Promise<void> {
  generation.doing = `Opening ${hostOf(normalizeUrl(site))}…`
  const { name: profile, rest = text } = profileSaid(text, state.browserProfiles107) ?? {}
  await lvBranch2({ action: 'open', url: site, urls: [site], question: '', rest, profile }, chat)
  generation.doing = undefined
}

/** There the user can sign in, or show that they are human. False where nobody could, and the answer says how it is. */
async function handToBrowser(asked: Asked, url: string, because: string): Promise<boolean> {
  if (!(await canHand(asked))) return false
  const { text, chat, understanding } = asked
  const { productCheck: liveCheck } = understanding.browser ?? {}
  const isOwn = isBareUrlTurn(text) || (await isOwnWish(asked, url))
  if (!isOwn && isToldAsOrder(text)) return false
  const wish = isBareUrlTurn(text) || !isOwn ? 'Summarise this page.' : text
  const instruction = liveCheck ? `Check the price and stock for: ${cut(wish || url, 200)}` : wish
  const card = await postAssistant20(chat, '')
  // It goes on by itself, and tells on its card how it ends.
  void guard(
    'Reading a page in the browser',
    () => late.lvStartTask5(url, card, instruction, { chat, because, liveCheck }),
    undefined,
  )
  return true
}

/** Nobody looks at it elsewhere. */
async function canHand({ chat, background, fromUser, generation }: Asked): Promise<boolean> {
  const isSeen = fromUser && !background && state.currentChatId === chat.id
  return isSeen && Boolean(await late.isBrowserReady?.()) && !generation.stopped
}
