import { textOf } from '#rules/text'

/** In which browser a message wants something done: the user's own, or the one beside the chat. */
export interface BrowserChoice {
  choice: 'mychrome' | 'cloud'
  /** The message without the words that say so. */
  rest: string
}

/** "My browser" alone may be any: only one's own one is meant for sure. */
const places: readonly [BrowserChoice['choice'], RegExp][] = [
  [
    'mychrome',
    /(?<!\p{L})(?:(?:in|on|with|using|via) my (?:own )?(?:google )?chrome(?: browser)?|(?:in|on|with|using) my own browser|(?:in|mit|über) mein(?:em|en) (?:eigenen )?chrome(?:[- ]browser)?|(?:in|mit) meinem eigenen browser|(?:en|con) mi (?:propio )?chrome|(?:en|con) mi propio navegador|dans mon (?:propre )?(?:chrome|propre navigateur)|nel mio (?:chrome|browser personale)|no meu (?:próprio )?(?:chrome|próprio navegador))(?!\p{L})/iu,
  ],
  [
    'mychrome',
    /(?:请|請)?(?:在|用)我(?:自己)?的?\s*(?:chrome\s*(?:浏览器|瀏覽器)?|自己的(?:浏览器|瀏覽器))\s*(?:里|裡|中|上)?/i,
  ],
  ['mychrome', /(?:私|自分)の\s*chrome\s*で/i],
  [
    'cloud',
    /(?<!\p{L})(?:(?:in|with|using) (?:the cloud|(?:the )?vexora(?:['’]?s)?) browser|im cloud-?\s?browser|in vexoras browser|en el navegador (?:(?:en|de) la nube|de vexora)|dans le navigateur (?:cloud|de vexora)|nel browser (?:cloud|di vexora)|no navegador (?:(?:na|da) nuvem|do vexora))(?!\p{L})/iu,
  ],
  ['cloud', /(?:在|用)\s*(?:云(?:端)?|vexora\s*的?)\s*浏览器(?:里|中|上)?/i],
]

const longest = 1000

/** Null where nothing is said of it. */
export function browserChoiceIn(text: string): BrowserChoice | null {
  const whole = textOf(text).trim()
  if (!whole || whole.length > longest) return null
  for (const [choice, place] of places) {
    const found = place.exec(whole)
    if (!found) continue
    const [before, after] = [whole.slice(0, found.index), whole.slice(found.index + found[0].length)]
    const rest = `${before.trimEnd()} ${after.trimStart()}`
      .replace(/^[\s,，、:：]+/, '')
      .replace(/\s+([,.;:!?，。])/g, '$1')
      .trim()
    return { choice, rest }
  }
  return null
}
