import { sayingOf } from '#wishes/patterns'
import { said } from '#wishes/said'

const named = new RegExp(`(?<!\\p{L})(?:${sayingOf('my')})\\s(?:${sayingOf('kin')}),?\\s(\\p{L}{2,})`, 'iu')

/** "Zoé", of "les devoirs de ma fille zoé": who somebody is, told in passing. Empty for "my son tomorrow". */
export function kinNamed(text: string): string {
  const [, name = ''] = named.exec(text) ?? []
  return name && said(name).pieces.every(({ marks }) => marks.size === 0) ? name : ''
}

/** People and animals, as they are called within a family. */
export const living: string = sayingOf('kin', 'otherLiving')
