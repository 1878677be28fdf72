import { codeSpans54, onlyCode } from '#builder/code-spans'
import { folderOf, hostedAssetUri83, projectFile, textUri } from '#builder/delivery/assets'
import type { BuildJob } from '#builder/job-record'
import { recordOf } from '#rules/record'
import { safely, textOf } from '#rules/text'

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
export function hostedHtml75(job: BuildJob): string | null {
  const entry = hostedEntry75(job)
  const text = entry === null ? '' : textOf(job.files?.[entry])
  if (entry === null || !text.trim()) return null
  const page = new DOMParser().parseFromString(text, 'text/html')
  const folder = folderOf(entry)
  putStylesIn(job, page, folder)
  putScriptsIn(job, page, folder)
  putMediaIn(job, page, folder)
  putModulesIn(job, page, folder)
  const { doctype, documentElement } = page
  const type = doctype ? `${new XMLSerializer().serializeToString(doctype)}\n` : ''
  const server = textOf(recordOf(job.server116).entry)
  const note = server
    ? `\n<!-- Vexora server entry: ${server} — server code runs on a fleet node, not in the Worker. -->`
    : ''
  return type + documentElement.outerHTML + note
}

function putStylesIn(job: BuildJob, page: Document, folder: string): void {
  for (const style of page.querySelectorAll('style')) setRaw(style, styleText(job, textOf(style.textContent), [folder]))
  for (const part of page.querySelectorAll('[style]')) {
    const text = part.getAttribute('style')!
    if (text.includes('url(')) part.setAttribute('style', styleText(job, text, [folder]))
  }
  for (const link of page.querySelectorAll('link[rel="stylesheet" i][href]')) {
    const path = projectFile(job, folder, link.getAttribute('href')!)
    if (path === null) continue
    const style = page.createElement('style')
    const media = link.getAttribute('media')
    if (media) style.setAttribute('media', media)
    setRaw(style, `\n${styleText(job, textOf(job.files?.[path]), [folderOf(path), folder], [path])}\n`)
    link.replaceWith(style)
  }
}

const styleReferences =
  /url\(\s*(?:"([^"\n]*)"|'([^'\n]*)'|([^"'()\s][^()\s]*))\s*\)|(@import\s+)(?:"([^"\n]*)"|'([^'\n]*)')/gi

/** `folders`: where a reference is looked for. `open`: the sheets that this one stands in, each of which may load another. */
function styleText(job: BuildJob, text: string, folders: readonly string[], open: readonly string[] = []): string {
  return text.replace(styleReferences, (whole, ...groups: (string | undefined)[]) => {
    const [first, second, third, atImport = '', fourth, fifth] = groups
    const reference = first ?? second ?? third ?? fourth ?? fifth ?? ''
    const path = folders.map((folder) => projectFile(job, folder, reference)).find((found) => found !== null)
    if (!path || open.includes(path)) return whole
    const address = /\.css$/i.test(path)
      ? textUri('text/css', styleText(job, textOf(job.files?.[path]), [folderOf(path), ...folders], [...open, path]))
      : hostedAssetUri83(job, path)
    return address ? `${atImport}url("${address}")` : whole
  })
}

/** The parser takes the text of scripts and styles as it stands, so nothing in it may look like their end. */
function setRaw(element: Element, text: string): void {
  const name = element.localName
  const safe = text.replace(new RegExp(`</(?=${name})`, 'gi'), '<\\/')
  element.textContent = name === 'script' && /<script/i.test(safe) ? safe.replaceAll('<!--', '<\\!--') : safe
}

const isModule = (script: Element) => script.getAttribute('type')?.toLowerCase() === 'module'

function putScriptsIn(job: BuildJob, page: Document, folder: string): void {
  const waiting: Element[] = []
  for (const script of page.querySelectorAll('script[src]')) {
    const path = projectFile(job, folder, script.getAttribute('src')!)
    // Modules come later: each imports others from its own folder.
    if (path === null || script.textContent?.trim() || isModule(script)) continue
    const inside = page.createElement('script')
    const type = script.getAttribute('type')
    if (type) inside.setAttribute('type', type)
    setRaw(inside, `\n${withFetches(job, textOf(job.files?.[path]), folder)}\n`)
    const waits = script.hasAttribute('defer') || script.hasAttribute('async')
    script.replaceWith(inside)
    if (waits) waiting.push(inside)
  }
  for (const script of page.querySelectorAll('script:not([src])')) {
    const text = textOf(script.textContent)
    const filled = withFetches(job, text, folder)
    if (filled !== text) setRaw(script, filled)
  }
  // They ran when all of the page was there, and a script that stands in the page can't wait.
  page.body.append(...waiting)
}

/** A project's own data, asked for by its name. */
function withFetches(job: BuildJob, text: string, folder: string): string {
  return text.replace(/\bfetch\(\s*(["'])([^"'\\\n]+)\1\s*\)/g, (whole, _, reference: string) => {
    const path = projectFile(job, folder, reference)
    const address = path && hostedAssetUri83(job, path)
    return address ? `fetch("${address}")` : whole
  })
}

const withOneAddress: readonly (readonly [elements: string, attribute: string])[] = [
  ['img, source, audio, video, input[type="image" i]', 'src'],
  ['video', 'poster'],
  ['link[rel="icon" i], link[rel="shortcut icon" i], link[rel="apple-touch-icon" i]', 'href'],
]

function putMediaIn(job: BuildJob, page: Document, folder: string): void {
  const uriOf = (reference: string) => {
    const path = projectFile(job, folder, reference)
    return path && hostedAssetUri83(job, path)
  }
  for (const [elements, attribute] of withOneAddress) {
    for (const element of page.querySelectorAll(elements)) {
      const address = uriOf(element.getAttribute(attribute) ?? '')
      if (address) element.setAttribute(attribute, address)
    }
  }
  for (const element of page.querySelectorAll('img[srcset], source[srcset]')) {
    const candidates = element.getAttribute('srcset')!.split(/,\s+|(?<=\s[\d.]+[wxh]),/)
    const filled = candidates.map((candidate) => {
      const [address = '', ...size] = candidate.trim().split(/\s+/)
      return [uriOf(address) ?? address, ...size].join(' ')
    })
    element.setAttribute('srcset', filled.join(', '))
  }
}

/**
 * An import finds nothing beside a page that stands alone. So the files of the project get names, which one map in the
 * page leads to their texts; modules that import each other still find the one same module.
 */
function putModulesIn(job: BuildJob, page: Document, folder: string): void {
  const imports: Record<string, string> = {}
  const nameOf = (path: string) => `project/${path}`
  const named = (text: string, from: string) =>
    withImports(text, (reference) => {
      const path = /^\.{0,2}\//.test(reference) ? projectFile(job, from, reference) : null
      return path === null ? null : take(path)
    })
  const take = (path: string): string => {
    const name = nameOf(path)
    if (Object.hasOwn(imports, name)) return name
    // In a circle, the file is named before it is read.
    imports[name] = ''
    const text = () =>
      textUri('text/javascript', withFetches(job, named(textOf(job.files?.[path]), folderOf(path)), folder))
    imports[name] = /\.json$/i.test(path) ? (hostedAssetUri83(job, path) ?? '') : text()
    return name
  }
  for (const script of page.querySelectorAll('script')) {
    if (!isModule(script)) continue
    const source = script.getAttribute('src')
    const path = source === null ? null : projectFile(job, folder, source)
    if (source !== null && path === null) continue
    script.removeAttribute('src')
    setRaw(
      script,
      path === null ? named(textOf(script.textContent), folder) : `\nimport ${JSON.stringify(take(path))}\n`,
    )
  }
  mapImports(job, page, folder, imports)
}

/** There is one map for each page, in front of all modules. */
function mapImports(job: BuildJob, page: Document, folder: string, imports: Record<string, string>): void {
  const own = page.querySelector('script[type="importmap" i]')
  if (Object.keys(imports).length === 0 && !own) return
  const written = recordOf(safely(() => JSON.parse(textOf(own?.textContent)), null))
  const theirs = Object.entries(recordOf(written.imports)).map(([name, target]) => {
    const path = projectFile(job, folder, textOf(target))
    return [name, path === null ? target : textUri('text/javascript', textOf(job.files?.[path]))]
  })
  const map = page.createElement('script')
  map.setAttribute('type', 'importmap')
  setRaw(map, JSON.stringify({ ...written, imports: { ...Object.fromEntries(theirs), ...imports } }))
  own?.remove()
  page.head.prepend(map)
}

const beforeName = /(?:^|[^\w$.])(?:from|import|import\s*\()\s*$/

/** Only strings that name a module, never one that merely says so. */
function withImports(source: string, nameOf: (reference: string) => string | null): string {
  if (!/\b(?:import|export)\b/.test(source)) return source
  const code = onlyCode(source)
  let done = 0
  let text = ''
  for (const [start, end] of codeSpans54(source)) {
    if (!/["']/.test(source[start]!) || !beforeName.test(code.slice(Math.max(0, start - 40), start))) continue
    const name = nameOf(source.slice(start + 1, end - 1))
    if (name === null) continue
    text += source.slice(done, start) + JSON.stringify(name)
    done = end
  }
  return text + source.slice(done)
}
