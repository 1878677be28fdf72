/*
 * Finds the first TikTok link in a message and returns it if the words around it ask for its
 * content.
 */
import { anyOf } from '#rules/phrases'

const link = /https?:\/\/(?:www\.|vm\.|vt\.)?tiktok\.com\/[^\s)]+/i
const asksWhat = anyOf(
  `explain, describe, what's in, what is in, what's happening, what is happening, what's going on, what is going on, watch,
  tell me about, inside, video about, this about, it about, erkläre, erklär, beschreibe, worum geht es, was passiert, was sieht man, explica, describe, qué pasa, de qué trata,
  explique, décris, que se passe`,
  'i',
)
const sums = /(?<!\w)(?:summar|zusammenfass|fass(?:e)?(?!\w)|resum|résum)/i
const saves = anyOf('download, mp3, mp4, save', 'i')
const explains = anyOf('explain, describe', 'i')

/** The linked video of which somebody asks what happens in it. Null for an order to download it. */
export function detectVideoExplain(text: string): string | null {
  const [found] = link.exec(text) ?? []
  // The link is taken out first, so that words inside the address can't count as a wish. Straight
  // apostrophes let “What’s happening” match the phrase list.
  const said = found ? text.replace(found, ' ').replaceAll('’', "'") : ''
  if (!found || !(asksWhat.test(said) || sums.test(said)) || (saves.test(said) && !explains.test(said))) return null
  // The pattern runs on to the next space, so a link at the end of a sentence has caught its full
  // stop.
  return found.replace(/[.,)]+$/, '')
}
