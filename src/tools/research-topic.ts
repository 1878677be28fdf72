import { sayingOf } from '#wishes/patterns'
import { said } from '#wishes/said'
import { nameIn } from '#wishes/things'

/** What is to be researched, without the order that begins the message. Null where none does. */
export function researchTopic(text: string): string | null {
  const { pieces } = said(text)
  const at = pieces.findIndex(({ marks }) => !marks.has('please') && !marks.has('end'))
  const topic = pieces[at]?.marks.has('research') ? nameIn(text.trim().slice(pieces[at]!.end)) : ''
  return nameIn(topic.replace(how, '')) || null
}

/** "Recherchier mal gründlich, welche …" */
const how = new RegExp(`^(?:(?:${sayingOf('thoroughly')})(?!\\p{L})[,:]?\\s*)+`, 'iu')
