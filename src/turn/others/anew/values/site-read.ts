import { isOnlyAnswered, mayOpenUnseen } from '#chats/lists/opened-unseen'
import { latestAnswer } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { nameOfSite } from '#rules/pages/known-sites'
import { normalizeUrl } from '#rules/pages/urls'
import { addressesIn, plainAddress } from '#rules/safety/reach'
import { hasGap } from '#turn/others/anew/gaps'
import type { Filler } from '#turn/others/anew/values/fill-text'
import { besideNamed } from '#turn/others/anew/values/parts-read'
import type { Reading } from '#turn/others/of-own-words'
import { isFoundBy, reachOf } from '#turn/others/what-models-may-reach'
import type { Written } from '#wishes/blocks'
import { folded } from '#wishes/said'

/** An order opens what the user has named, and puts no address together. */
export function isSiteSaid({ found: { site = '' } }: Written, own: string, turn: Reading): boolean {
  const url = normalizeUrl(site)
  if (!/\S\.\p{L}/u.test(site) || hasGap(site) || !URL.canParse(url)) return true
  const isNamed = folded(own).includes(nameOfSite(new URL(url).hostname)) && !/[/?]/.test(plainAddress(url))
  return isNamed || isFoundBy(turn)(url)
}

/** “At pay.example/sam.” – "Open it": that address the user has had before them, and sees it once more in the question, whoever has put it together. */
export function mayBeShown(turn: Reading): (url: string) => boolean {
  const isFound = isFoundBy(turn)
  return (url) => isFound(url) || isOnlyAnswered(url, turn.chat)
}

/** "Her page" is a link that stood there to the letter, and does nothing when it is opened. Else it is only opened, once the user has seen it. */
export const siteFrom: Filler = ({ order, value, first: written, turn }) => {
  const [named, ...others] = besideNamed(value, turn.chat, addressesIn)
  const first = written && named && others.length === 0 ? named : ofEntry(written, turn.chat)
  const url = normalizeUrl(first)
  const isSeen = () => isOnlyAnswered(url, turn.chat) || (!mayOpenUnseen(url, turn.chat) && isFoundBy(turn)(url))
  const isShown = () => order.wish.name === 'open' && isSeen()
  return first && (reachOf(turn, turn.toolContext ?? '').mayRead(url) || isShown()) ? first : ''
}

/** "Open the first one", of what is new in a service: the page to which its head leads stands before any that somebody has named in its title. */
function ofEntry(written: string, chat: Chat): string {
  const { content = '', outsideText, ordered } = latestAnswer(chat) ?? {}
  const plain = plainAddress(normalizeUrl(written))
  const isThere = (line: string) => addressesIn(line).map(plainAddress).includes(plain)
  const line = outsideText || ordered ? (content.split('\n').find(isThere) ?? '') : ''
  return headOfEntry.exec(line)?.[1] ?? written
}
/** “- **[lake/boats #7](https://…)**” */
const headOfEntry = /^[^\p{L}\p{N}[]*\[(?:[^\]\\]|\\.)*\]\(([^)\s]+)\)/u
