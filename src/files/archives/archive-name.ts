import type { Chat } from '#core/records'
import { userZone } from '#core/zone'
import { stretches } from '#rules/answers/fences'
import { folded } from '#rules/asks/order-words'
import { fileNameOf } from '#rules/builds/names'
import { dayText, partsIn } from '#rules/time/calendar'
import { VERSION } from '#rules/version'

type BuildJob = NonNullable<Chat['buildJob']>

/** A name for an archive that every system takes; empty when nothing usable is left of it. */
export function sanitizeZipName(name?: string | null): string {
  const clean = (name ?? '')
    .trim()
    .replace(/[^\p{L}\p{M}\p{N}_ .-]+/gu, '')
    .replace(/\s+/g, ' ')
    .slice(0, 60)
    .trim()
  return clean && withZip(clean)
}

function withZip(name: string): string {
  return /\.zip$/i.test(name) ? name : `${name}.zip`
}

const says = new Set(
  `a an the and or of to for in on with make create build generate please can you me my it this that is are be do does
  did will would should could app website site project zip file files code download convert export save name named called
  new una un para mi con ein eine einen meine fur mit une mon ma pour avec`.split(/\s+/),
)

/** What a text is about, as a file name: its first words that mean something. */
export function zipPurposeSlug76(text: string): string {
  // "Página" is to become "pagina", not "gina".
  return folded(withoutCode(text, ' ').replace(/`[^`]*`/g, ' '))
    .split(/[^a-z0-9]+/)
    .filter((word) => word.length > 1 && !says.has(word) && !/^\d+$/.test(word))
    .slice(0, 4)
    .join('-')
    .slice(0, 40)
}

export interface ArchiveFacts {
  /** What the user wants it to be called. */
  userName?: string
  projectName?: string
  specText?: string
  job?: Pick<BuildJob, 'requirements20'> | null
}

/** The best name that is known for an archive. It stays the same however often it is asked for. */
export function zipNameFor76({ userName, projectName, specText, job }: ArchiveFacts): string {
  const claim = (wanted: string) => job?.requirements20?.find(({ type }) => type === wanted)?.claim ?? ''
  const name =
    sanitizeZipName(userName) ||
    sanitizeZipName(claim('name')) ||
    withEnding(fileNameOf(projectName ?? '')) ||
    sanitizeZipName(zipPurposeSlug76(claim('purpose'))) ||
    sanitizeZipName(zipPurposeSlug76(specText ?? ''))
  return name || withZip(`generated-files-${VERSION.app}-${dayText(partsIn(Date.now(), userZone()))}`)
}

const withEnding = (name: string) => name && withZip(name)

const named = '\\s+["\'“‘]?([a-z0-9][\\w .-]{1,60})'
const namings: readonly RegExp[] = [
  new RegExp(`\\b(?:(?:re)?name|call)\\s+it${named}`, 'i'),
  new RegExp(`\\b(?:zip|project|folder|bot|file)\\s+(?:named|called)${named}`, 'i'),
  new RegExp(`\\b(?:(?:re)?name|call)\\s+(?:the\\s+)?(?:zip|project|folder|file)${named}`, 'i'),
]
const noName = /^(?:.?|it|the|a|an|this|that|one|.*\.(?:js|py|ts|json|html|css|md|txt))$/i

/** What the user has called their project. A file's name is none. */
export function parseZipName(text: string): string {
  const found = namings.map((naming) => naming.exec(text)?.[1]).find(Boolean) ?? ''
  const name = found.trim().replace(/[.\s]+$/, '')
  return noName.test(name) ? '' : name
}

// Whether an archive is wanted

const longestScan = 4000

/** The user's own words in a message that may hold pasted code. */
export function zipScanText76(text: string): string {
  const said = withoutCode(text, '\n')
  const lines = said.split('\n')
  const start = lines.findIndex(isCodeStartLine76)
  const afterwards = lines.slice(start).filter((line) => !isCodeLine76(line))
  const scan = start < 0 ? said : [...lines.slice(0, start), ...afterwards].join('\n').trim()
  return scan.length > longestScan ? `${scan.slice(0, 300)}\n${scan.slice(-1000)}` : scan
}

const makes = 'make|create|build|generate|package|export|prepare'
const refuses = new RegExp(`\\b(?:don't|do not|never|shouldn't|should not|no need to)\\s+(?:${makes}|zip)\\b`, 'i')
const asksAbout = /\b(?:what is|what'?s|explain|define|describe|tell me about)\b[^.!?\n]{0,50}\bzip\b/i
const asksFor = new RegExp(`\\b(?:${makes}|give|send|provide|download|zip\\s+(?:it|this|the|up|them))\\b`, 'i')
const wants = /\bzip\b|\bdownload\b[^.!?\n]{0,40}\b(?:project|files?|code|everything|all of it|all of them)\b/i

/** Whether the user asks for an archive, in what `zipScanText76` has left of the message. */
export function zipRequested76(scan: string): boolean {
  if (refuses.test(scan) || (asksAbout.test(scan) && !asksFor.test(scan))) return false
  return wants.test(scan)
}

function withoutCode(text: string, instead: string): string {
  return stretches(text)
    .map((stretch) => (stretch.fenced ? instead : stretch.text))
    .join('')
}

const codeStarts: readonly RegExp[] = [
  /^\s+(?:(?:def|class|return|if|for|while|with|except|import|from) |try:|self\.|cls\.)/,
  /^\s*from\s+[\w.]+\s+import\s+[\w.*]/,
  /^\s*import\s+[a-z_]/,
  /^\s*@(?:dataclass|classmethod|staticmethod|property)\b/,
  /^\s*async\s+def\s/,
  /^\s*def\s+\w+\s*\(/,
  /^\s*class\s+\w+\s*[(:]/,
  /^\s*if\s+__name__\s*==/,
  /^\s*(?:"""|''')/,
  /^\s*#\s*\S/,
]

/** Source code begins here for certain: nobody writes to an assistant like this. */
export function isCodeStartLine76(line: string): boolean {
  return codeStarts.some((start) => start.test(line))
}

export function isCodeLine76(line: string): boolean {
  return /^\s|[(){}[\]]|\w\s*=\s*\S/.test(line) || isCodeStartLine76(line)
}
