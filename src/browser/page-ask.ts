import { extractUrls } from '#rules/pages/urls'
import { sitesIn } from '#rules/safety/reach'
import { saying } from '#wishes/patterns'
import { is, said } from '#wishes/said'

/**
 * How much a message has to do with the page that is open beside the chat: it names the page, it goes on from what was
 * said of it ("und was kostet das zweite?"), or it is a question that may be about anything.
 */
export type PageAsk = 'page' | 'same' | 'open'

const longest = 300
/** With more words a question names what it is about. */
const mostWords = 7
/** "How deep is it?" */
const pronouns = saying('itThere')
const places = saying('whichOfThem')

/** Whether a question speaks of something that is there already. */
export function pointsBack(text: string): boolean {
  return pronouns.test(text)
}

/** Null for whatever asks nothing. */
export function openPageAsk(text: string): PageAsk | null {
  if (!text.trim() || text.length > longest || extractUrls(text).length > 0) return null
  const { marks, pieces } = said(text)
  // "In the browser, which is cheaper: a.com or b.com?"
  const isElsewhere = sitesIn(text).length > 0
  if (marks.has('page') && !isElsewhere) return 'page'
  const isAsked =
    /[?？]\s*$/.test(text) || (['asks', 'words', 'read'] as const).some((mark) => pieces[0]?.marks.has(mark))
  if (!isAsked) return null
  const isShort = pieces.filter((piece) => !is(piece, 'end')).length <= mostWords && !isElsewhere
  return isShort && (places.test(text) || (pronouns.test(text) && marks.has('read'))) ? 'same' : 'open'
}
