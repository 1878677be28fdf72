import { anyOf } from '#rules/phrases'
import { cut } from '#rules/text'

/** Only what everybody can read there: nobody is signed in. */
const sites = '(site:reddit.com OR site:threads.net OR site:instagram.com OR site:tiktok.com OR site:x.com)'

const network =
  'social media, social posts, reddit, threads, instagram, tiktok, x posts, twitter posts, twitter, soziale medien, sozialen medien, redes sociales'
const about = `what are people saying, what do people say, posts about, search, find, look up, was sagen die leute, was sagt man, beiträge über,
  suche, such, finde, qué dice la gente, qué dicen, publicaciones sobre, busca, encuentra`
const names = anyOf(network, 'i')
const asks = anyOf(about, 'i')
const around = anyOf(
  `${about}, ${network.replace('threads, ', '')}, on x, on threads, on, in, the, auf, in den, im, en, las, los, about, über, sobre, de, for, nach`,
  'gi',
)
const longest = 240

/** "What are people saying about the new album on Reddit?" is looked for where people talk. */
export function socialQuery(message: string): string | null {
  if (!names.test(message) || !asks.test(message)) return null
  const topic = message
    .replace(around, ' ')
    .replace(/[¿?!.]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  return cut(`${sites} ${topic || message.slice(0, 80)}`, longest)
}

export function isSocialQuery(query: string): boolean {
  return query.startsWith(sites)
}
