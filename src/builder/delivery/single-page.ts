import { folderOf, hostedAssetUri83, projectFile, withFetches } from '#builder/delivery/assets'
import { Modules } from '#builder/delivery/page-modules'
import { styleText } from '#builder/delivery/page-styles'
import { attributesOf, pageParts, rawText, withAttributes } from '#builder/delivery/tags'
import type { BuildJob } from '#builder/job/job-record'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

const isPage = (path: string) => /\.html?$/i.test(path)
const isIndex = (path: string) => /(?:^|\/)index\.html?$/i.test(path)

/** The page that a project begins with, for whoever opens, tests or publishes it. */
export function hostedEntry75({ files }: BuildJob): string | null {
  const pages = Object.keys(files ?? {}).filter(isPage)
  const top = pages.filter((path) => !path.includes('/'))
  const others = pages.toSorted()
  return top.find(isIndex) ?? top[0] ?? others.find(isIndex) ?? others[0] ?? null
}

/**
 * The project's page with all that it loads from the project inside, since it has no folder beside it where it is put.
 * Null when the project has no page.
 */
export function hostedHtml75(job: BuildJob, entry: string | null = hostedEntry75(job), linkTo?: LinkTo): string | null {
  const text = entry === null ? '' : textOf(job.files?.[entry])
  if (entry === null || !text.trim()) return null
  const folder = folderOf(entry)
  const page: Page = { job, folder, modules: new Modules(job, folder), waiting: [], linkTo }
  const filled = text.replace(pageParts, (whole, ...groups: (string | undefined)[]) => {
    const [raw, rawAttributes = '', inside = '', name = '', attributes = ''] = groups
    if (raw?.toLowerCase() === 'script') return scriptOf(page, whole, rawAttributes, inside)
    if (raw) return `<${raw}${rawAttributes}>${rawText('style', styleText(job, inside, [page.folder]))}</${raw}>`
    return name ? tagOf(page, whole, name, attributes) : whole
  })
  const server = textOf(recordOf(job.server116).entry)
  const note = server
    ? `\n<!-- Vexora server entry: ${server} — server code runs on a fleet node, not in the Worker. -->`
    : ''
  return withGoing(page, atEnd(page.modules.withMap(filled), page.waiting.join('\n'))) + note
}

/** Of a project that is one page and no more, so that whoever gets the file can open it. */
export function onlyPageOf(job: BuildJob): string | null {
  return Object.keys(job.files ?? {}).filter(isPage).length === 1 ? hostedHtml75(job) : null
}

const going =
  /(\blocation(?:\.href)?\s*=\s*|\blocation\.(?:assign|replace)\(\s*|\bwindow\.open\(\s*)(["'`])([^"'`]+)\2/g

/** Scripts lead to other pages as well. */
function withGoing({ job, folder, linkTo }: Page, text: string): string {
  if (!linkTo) return text
  return text.replace(going, (whole, lead: string, quote: string, address: string) => {
    const path = projectFile(job, folder, address)
    return path && isPage(path) ? `${lead}${quote}${linkTo(path)}${quote}` : whole
  })
}

/** Where another page of the project is found. */
type LinkTo = (path: string) => string

const online = (name: string) => (name ? `?page=${encodeURIComponent(name)}` : '?')

/**
 * The project's pages for a place that keeps several: the first one, and the others by their paths. `leadTo` makes the
 * links between them, where the first page has no name.
 */
export function hostedPages(
  job: BuildJob,
  leadTo: (name: string) => string = online,
): { html: string | null; pages: Record<string, string> } {
  const entry = hostedEntry75(job)
  const linkTo = (path: string) => leadTo(path === entry ? '' : path)
  const others = Object.keys(job.files ?? {}).filter((path) => isPage(path) && path !== entry)
  const pages = others.flatMap((path) => {
    const html = hostedHtml75(job, path, linkTo)
    return html === null ? [] : [[path, html]]
  })
  return { html: hostedHtml75(job, entry, linkTo), pages: Object.fromEntries(pages) }
}

interface Page {
  job: BuildJob
  folder: string
  linkTo: LinkTo | undefined
  modules: Modules
  /** Scripts that are to run when all of the page is there. */
  waiting: string[]
}

/** A script that stands in the page can't wait for the rest of it, so it stands behind the rest. */
function atEnd(page: string, scripts: string): string {
  if (!scripts) return page
  const end = Array.from(page.matchAll(/<\/body\s*>/gi)).at(-1)?.index
  return end === undefined ? `${page}\n${scripts}` : `${page.slice(0, end)}${scripts}\n${page.slice(end)}`
}

function scriptOf({ job, folder, modules, waiting }: Page, whole: string, written: string, inside: string): string {
  const attributes = attributesOf(written)
  const source = attributes.get('src')
  const type = attributes.get('type')?.toLowerCase() ?? ''
  if (type === 'importmap') return modules.takeMap(inside)
  const path = source === undefined ? null : projectFile(job, folder, source)
  if (source !== undefined && (path === null || inside.trim())) return whole
  if (type === 'module') {
    const text = path === null ? modules.named(inside, folder) : `\nimport ${JSON.stringify(modules.take(path))}\n`
    return modules.script(`<script type="module">${rawText('script', text)}</script>`)
  }
  if (path === null) {
    const filled = withFetches(job, inside, folder)
    return filled === inside ? whole : `<script${written}>${rawText('script', filled)}</script>`
  }
  const kind = attributes.get('type')
  const text = rawText('script', withFetches(job, textOf(job.files?.[path]), folder))
  const script = `<script${kind ? ` type="${kind}"` : ''}>\n${text}\n</script>`
  if (!attributes.has('defer') && !attributes.has('async')) return script
  waiting.push(script)
  return ''
}

/** Which attributes name a file that can stand in the page itself. */
const media: Readonly<Record<string, readonly string[]>> = {
  img: ['src', 'srcset'],
  source: ['src', 'srcset'],
  audio: ['src'],
  video: ['src', 'poster'],
  input: ['src'],
}
const icons = ['icon', 'shortcut icon', 'apple-touch-icon']

function tagOf({ job, folder, linkTo }: Page, whole: string, name: string, written: string): string {
  const tag = name.toLowerCase()
  const attributes = attributesOf(written)
  const rel = attributes.get('rel')?.trim().toLowerCase() ?? ''
  const href = attributes.get('href') ?? ''
  if (tag === 'link' && rel === 'stylesheet') {
    const path = projectFile(job, folder, href)
    if (path === null) return whole
    const only = attributes.get('media')
    const text = styleText(job, textOf(job.files?.[path]), [folderOf(path), folder], [path])
    return `<style${only ? ` media="${only.replaceAll('"', '&quot;')}"` : ''}>\n${rawText('style', text)}\n</style>`
  }
  const uriOf = (reference: string | undefined) => {
    const path = reference === undefined ? null : projectFile(job, folder, reference)
    return path && hostedAssetUri83(job, path)
  }
  const changes: Record<string, string | null> = {}
  if (linkTo && (tag === 'a' || tag === 'area')) {
    const path = projectFile(job, folder, href)
    if (path && isPage(path)) changes.href = linkTo(path) + (/#.*$/.exec(href)?.[0] ?? '')
  }
  if (tag === 'link' && icons.includes(rel)) changes.href = uriOf(href)
  for (const attribute of media[tag] ?? []) {
    const value = attributes.get(attribute)
    changes[attribute] = attribute === 'srcset' ? sizes(value, uriOf) : uriOf(value)
  }
  const style = attributes.get('style')
  if (style?.includes('url(')) changes.style = styleText(job, style.replaceAll('&quot;', '"'), [folder])
  return Object.values(changes).some(Boolean) ? `<${name}${withAttributes(written, changes)}>` : whole
}

/** One picture in several sizes. Those that the project doesn't have stay as they are. */
function sizes(value: string | undefined, uriOf: (reference: string) => string | null): string | null {
  if (!value) return null
  const candidates = value.split(/,\s+|(?<=\s[\d.]+[wxh]),/).map((candidate) => {
    const [address = '', ...size] = candidate.trim().split(/\s+/)
    return [uriOf(address) ?? address, ...size].join(' ')
  })
  return candidates.join(', ')
}
