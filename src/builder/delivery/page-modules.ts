import { folderOf, hostedAssetUri83, projectFile, textUri, withFetches } from '#builder/delivery/assets'
import { rawText } from '#builder/delivery/tags'
import type { BuildJob } from '#builder/job/job-record'
import { codeSpans54, onlyCode } from '#builder/write/code-spans'
import { recordOf } from '#rules/record'
import { safely, textOf } from '#rules/text'

/** Where the map of imports is to stand: there is one for each page, in front of all modules. */
const mapPlace = '<!--vexora-imports-->'

/**
 * An import finds nothing beside a page that stands alone. So the files of the project get names, which one map in the
 * page leads to their texts; modules that import each other still find the one same module.
 */
export class Modules {
  private readonly imports: Record<string, string> = {}
  private theirs: Record<string, unknown> = {}
  private hasPlace = false

  constructor(
    private readonly job: BuildJob,
    private readonly folder: string,
  ) {}

  /** The name of a file that a module imports. */
  take(path: string): string {
    const { job, imports, folder } = this
    const name = `project/${path}`
    if (Object.hasOwn(imports, name)) return name
    // In a circle, a file is named before it is read.
    imports[name] = ''
    if (/\.json$/i.test(path)) imports[name] = hostedAssetUri83(job, path) ?? ''
    else {
      const text = withFetches(job, this.named(textOf(job.files?.[path]), folderOf(path)), folder)
      imports[name] = textUri('text/javascript', text)
    }
    return name
  }

  /** The text of a module in this folder, with names in place of the project's files. */
  named(text: string, folder: string): string {
    return withImports(text, (reference) => {
      const path = /^\.{0,2}\//.test(reference) ? projectFile(this.job, folder, reference) : null
      return path === null ? null : this.take(path)
    })
  }

  /** Goes on with the map that the page has brought along. */
  takeMap(text: string): string {
    this.theirs = recordOf(safely(() => JSON.parse(text), null))
    return this.place()
  }

  script(markup: string): string {
    return this.place() + markup
  }

  withMap(page: string): string {
    const { job, folder, theirs } = this
    const own = Object.entries(recordOf(theirs.imports)).map(([name, target]) => {
      const path = projectFile(job, folder, textOf(target))
      return [name, path === null ? target : textUri('text/javascript', textOf(job.files?.[path]))]
    })
    const imports = { ...Object.fromEntries(own), ...this.imports }
    const map = rawText('script', JSON.stringify({ ...theirs, imports }))
    const isNeeded = Object.keys(imports).length > 0 || 'scopes' in theirs
    return page.replace(mapPlace, () => (isNeeded ? `<script type="importmap">${map}</script>` : ''))
  }

  private place(): string {
    if (this.hasPlace) return ''
    this.hasPlace = true
    return mapPlace
  }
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
