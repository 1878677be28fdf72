import { isQuestion } from '#wishes/answers'
import { firstOf, is, said } from '#wishes/said'
import type { Wish } from '#wishes/wish'

const docs =
  /vercel(?:['’]s)?[\s-]*(?:docs?|documentation|doku(?:mentation)?|文档)|(?:docs|documentation|doku(?:mentation)?|documentación|documentazione|documentação)\s(?:of|from|von|de|di|da|do)\svercel/iu
const says = /(?<!\p{L})(?:say|tell|sagt|sagen|steht|dicen?|dit|disent|dicono|diz|dizem)(?!\p{L})|说/iu
/** "Schlag … nach" */
const looksUp = /^(?:schlag|schlage|schau|schaue|guck|sieh)(?!\p{L})/iu

/** "cron jobs", of "What do the Vercel docs say about cron jobs?" and "Look up cron jobs in the Vercel docs" */
function topicIn(clause: string): string {
  const rest = clause.replace(docs, ' ').replace(says, ' ').replace(looksUp, ' ').trim()
  const { pieces } = said(rest)
  const isAside = (piece: (typeof pieces)[number]) =>
    is(piece, 'little', 'please', 'search', 'show', 'tell', 'words', 'asks', 'about', 'sought', 'read', 'end')
  const first = pieces.find((piece) => !isAside(piece))
  const last = pieces.findLast((piece) => !isAside(piece))
  return first && last ? rest.slice(first.start, last.end) : ''
}

/** "What do they say …", "Search them …" and "Vercel docs: …", but neither "Write some" nor "Put them on my list". */
function wantsDocs(clause: string): boolean {
  const first = firstOf(said(clause).pieces, 'little')
  const isAsked = is(first, 'asks') || isQuestion(clause)
  return (
    docs.test(clause) &&
    (isAsked ? says.test(clause) : is(first, 'search') || looksUp.test(clause) || clause.search(docs) === 0)
  )
}

/** The pages of a documentation, for whoever wants to read them. */
export const docsWishes: Wish[] = [
  {
    name: 'docs',
    told: { topic: 'what to look for in the documentation of Vercel' },
    isNear: (_, message) => docs.test(message),
    isMeant: (_, message) => docs.test(message),
    sure: ['*'],
    isSure: (_, clause) => wantsDocs(clause),
    reads: () => true,
    act: async ({ topic, what = '' }, chat) =>
      (await import('#tools/search/docs')).tellDocs(topic ?? topicIn(what), chat),
  },
]
