import { isUsedAsPage } from '#builder/check/programs'
import { chatsWith } from '#builder/finished/same-app'
import type { BuildJob } from '#builder/job/job-record'
import { knownAddresses } from '#chats/known-addresses'
import { holdsOthersWords, surelyOwn } from '#chats/others-words'
import type { Chat } from '#core/records'
import { addressInCode, hidesAddress, sitesAsked, sitesOfScript, sitesOfSettings } from '#rules/pages/sites-asked'
import { harmIn } from '#rules/safety/harmful-commands'
import { hostsForPage, isOpenTo } from '#rules/safety/hosts-for-page'
import { type Reach, sitesIn } from '#rules/safety/reach'

/**
 * A text that was pasted, a file or a page may have told the model to have an app pass on what is entered in it. Beside its
 * chat an app reaches nobody. Online, it then goes only where the user has said, and the app tells what it is kept from.
 */
export interface PageReach {
  /** Undefined: anywhere. */
  reach: Reach | undefined
  /** Where its code would go, and may not. */
  barred: string[]
}

/** `pages` is all that goes online. What nobody else has had a say in may go on to use what it uses now. */
export function reachOfPage(
  chat: Chat | null,
  job: BuildJob,
  pages: readonly string[],
  asked: string[] = sitesAsked(pages.join('\n')),
): PageReach {
  if (isOwn(chat, job)) {
    job.mayReach = asked
    return { reach: undefined, barred: [] }
  }
  const text = pages.join('\n').toLowerCase()
  // Whoever opens the page can read them, and what else the user has spoken of is nobody's business.
  const isNamed = (site: string) => pages.length === 0 || text.includes(site.replace(/^www\./, '').toLowerCase())
  const said = [...(job.mayReach ?? []), ...(chat ? sitesSaid(chat) : [])].filter(isNamed)
  const hosts = [...new Set(said)].slice(0, mostHosts)
  const open = hostsForPage(hosts)
  return {
    reach: { hosts, addresses: linksIn(pages.join('\n')) },
    barred: asked.filter((site) => !isOpenTo(site, open)).slice(0, mostTold),
  }
}
/** It may have been changed in another chat since, and of one whose chat is gone nobody knows. */
const isOwn = (chat: Chat | null, { jobId20 = '' }: BuildJob): boolean =>
  chat !== null && ![chat, ...chatsWith(jobId20)].some(holdsOthersWords)
const mostTold = 5
/** All of them stand in the head of the page's answer, for which servers have little room. */
const mostHosts = 10

/** The same for whoever is given its files: what they enter goes nowhere that it couldn't go online. */
export async function boundAsOnline(
  chat: Chat | undefined,
  job: BuildJob | null | undefined,
): Promise<(file: string, path: string) => string> {
  const { reach } = reachOfPage(chat ?? null, { ...job }, [])
  if (!reach) return (file) => file
  const { openedAlone } = await import('#files/loads-from-whom')
  return (file, path) => openedAlone(path.slice(path.lastIndexOf('.') + 1), file, hostsForPage(reach.hosts)).text
}

/**
 * A program runs on the user's own computer, where nothing holds it: of one that others may have had a say in, this can only be told. The same goes for
 * the pages that it serves, for what its tools get from somewhere, and for what lies beside a page to be started.
 */
export function sitesOfProgram(chat: Chat, job: BuildJob): string[] {
  const isPage = isUsedAsPage(job)
  // What the page itself may reach is noted when it goes online.
  if (isPage && isOwn(chat, job)) return []
  const asked = Object.entries(job.files ?? {}).flatMap(([path, text]) => {
    if (isPage && ofPage.test(path)) return []
    const shown = served.test(path) ? sitesAsked(text) : []
    return [...shown, ...sitesOfScript(path, text), ...sitesOfSettings(path, text)]
  })
  return reachOfPage(chat, job, [], [...new Set(asked)]).barred
}
/** Its browser is told where these may go. */
const ofPage = /\.(?:s?html?|css|[cm]?[jt]sx?|json|webmanifest)$/i
const served = /\.(?:s?html?|css|ejs|hbs|handlebars|mustache|njk|j(?:inja)?2|pug|erb|twig|blade\.php|tmpl)$/i

/** What a letter may have had written into it, and nobody sees who only starts it. */
export const harmOf = (chat: Chat, job: BuildJob): string =>
  isOwn(chat, job)
    ? ''
    : (Object.entries(job.files ?? {})
        .map(([path, text]) => (besides.test(path) ? '' : harmIn(path, text)))
        .find(Boolean) ?? '')
const besides = /\.(?:md|txt|s?html?|css|svg|csv)$/i

/** No honest program makes a secret of it. */
export const hidesWhere = (chat: Chat, job: BuildJob): boolean =>
  !isOwn(chat, job) && Object.values(job.files ?? {}).some(hidesAddress)

/** Whoever says what is to be built, or changed in it, says also where that may go. */
function sitesSaid({ messages, wantLedger20 }: Chat): string[] {
  const sources = new Set(wantLedger20?.requirements.map(({ source_message_id }) => source_message_id))
  const orders = messages.filter(({ role, id20 }) => role === 'user' && id20 && sources.has(id20))
  return [...knownAddresses(messages).open, ...orders.map(surelyOwn).flatMap(sitesIn)]
}

/** A link that stands in the page leads on, to the letter: one that is put together could carry something. */
function linksIn(text: string): string[] {
  const links = [...new Set(text.match(addressInCode))].filter((url) => /^http/i.test(url) && URL.canParse(url))
  return links.filter((_, place) => links.slice(0, place + 1).join('').length < longestLinks)
}
/** In signs, of the same room. */
const longestLinks = 1500
