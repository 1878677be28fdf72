import { folderOf, projectFile } from '#builder/delivery/assets'
import { attributesOf, pageParts } from '#builder/delivery/tags'
import type { BuildJob } from '#builder/job/job-record'
import { textOf } from '#rules/text'

/** A link, a picture or a style sheet of a page that the project doesn't have. It works all the same, and looks unfinished. */
export interface DeadEnd {
  path: string
  /** As it is written there. */
  ref: string
  kind: 'link' | 'picture' | 'style'
}

/** By tag, which attribute leads elsewhere. */
const leads: Readonly<Record<string, readonly [attributes: string[], kind: DeadEnd['kind']]>> = {
  a: [['href'], 'link'],
  area: [['href'], 'link'],
  iframe: [['src'], 'link'],
  img: [['src'], 'picture'],
  source: [['src'], 'picture'],
  video: [['src', 'poster'], 'picture'],
  audio: [['src'], 'picture'],
  link: [['href'], 'style'],
}
/** Also what a server or a script fills in. "/" is the place where the page itself will stand. */
const elsewhere = /^(?:[a-z][a-z\d+.-]*:|\/\/|#|\?|\/?$)|\{\{|\{%|<[%?]|\$\{/i
const inStyles = /url\(\s*["']?([^"')]+)["']?\s*\)/gi

export function deadEndsIn(job: BuildJob, path: string, text: string): DeadEnd[] {
  const found = /\.css$/i.test(path) ? picturesIn(text) : /\.html?$/i.test(path) ? leadsOf(text) : []
  const folder = folderOf(path)
  // The styles of a project that came in an archive may be made by its own tools.
  const isMeant = ({ ref, kind }: Lead) => !elsewhere.test(ref) && !(kind === 'style' && job.zipSeed)
  const ends = found.filter((end) => isMeant(end) && projectFile(job, folder, end.ref) === null)
  return [...new Map(ends.map((end) => [end.ref, { path, ...end }])).values()]
}

export function deadEnds(job: BuildJob): DeadEnd[] {
  return Object.entries(job.files ?? {}).flatMap(([path, text]) =>
    job.binaryFiles116?.[path] ? [] : deadEndsIn(job, path, textOf(text)),
  )
}

type Lead = Omit<DeadEnd, 'path'>

function leadsOf(page: string): Lead[] {
  return Array.from(page.matchAll(pageParts)).flatMap(([, raw, , inside = '', name = '', written = '']): Lead[] => {
    if (raw) return raw.toLowerCase() === 'style' ? picturesIn(inside) : []
    const lead = leads[name.toLowerCase()]
    if (!lead) return []
    const attributes = attributesOf(written)
    if (lead[1] === 'style' && !/\bstylesheet\b/i.test(attributes.get('rel') ?? '')) return []
    const [names, kind] = lead
    return names.flatMap((one) => (attributes.has(one) ? [{ ref: attributes.get(one)!.trim(), kind }] : []))
  })
}

const picturesIn = (style: string): Lead[] =>
  Array.from(style.matchAll(inStyles), ([, ref]) => ({ ref: ref!.trim(), kind: 'picture' }))

/** For the model that is to mend the page: it can make no pictures, and sees no other file. */
export function faultOf(job: BuildJob, ends: readonly DeadEnd[]): string {
  const named = (kind: DeadEnd['kind']) => ends.filter((end) => end.kind === kind).map(({ ref }) => ref)
  const [links, pictures, styles] = [named('link'), named('picture'), named('style')]
  const others = Object.keys(job.files ?? {}).slice(0, 30)
  return [
    links.length > 0 &&
      `it links to ${links.join(', ')}, which the project does not have. Link to a file that is there, or take the link out`,
    pictures.length > 0 &&
      `it shows ${pictures.join(', ')}, which the project does not have. Draw it as inline SVG or with CSS, or take it out`,
    styles.length > 0 &&
      `it loads ${styles.join(', ')}, which the project does not have. Put the styles into the page, or take the tag out`,
    `the project has ${others.join(', ')}`,
  ]
    .filter(Boolean)
    .join('; ')
}
