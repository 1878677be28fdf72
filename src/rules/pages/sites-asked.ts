import { recordOf } from '#rules/record'
import { sitesIn } from '#rules/safety/reach'
import { safely, textOf } from '#rules/text'

/** Of a page or a script. */
export const addressInCode = /(?<=["'`(]\s*)(?:https?|wss?):\/\/[^\s"'`<>()\\]+/gi
const asks = /\b(?:fetch|XMLHttpRequest|WebSocket|EventSource|sendBeacon|axios|import)\b/
/** Where a tag loads or sends something by itself. */
const loading = /\b(?:src|action|data|poster|srcset)\s*=\s*["']?[^"'>]*|<link\b[^>]*|url\([^)]*/gi

/** With which sites a page speaks by itself, as far as its code says it: some put their addresses together only while they run. */
export function sitesAsked(text: string): string[] {
  const withoutLinks = text.replace(/<a\s[^>]*>/gi, '')
  const places = asks.test(withoutLinks) ? withoutLinks : (withoutLinks.match(loading) ?? []).join('\n')
  const hosts = (places.match(addressInCode) ?? []).flatMap((url) => (URL.canParse(url) ? new URL(url).hostname : []))
  // Drawings and feeds are named after addresses that nobody asks.
  return [...new Set(hosts)].filter((host) => host.includes('.') && !/(?:^|\.)w3\.org$/.test(host))
}

/** The same for a program, which needs no browser for it. */
export const sitesOfCode = (code: string): string[] => [...new Set([...sitesAsked(code), ...hostsCalled(code)])]

/** The same for what its user starts themselves. In a terminal no address stands in quotes. */
export function sitesOfScript(path: string, text: string): string[] {
  if (/\.(?:[cm]?[jt]sx?|py|rb|php|go|vue|svelte|astro)$/i.test(path)) return sitesOfCode(`${text}\nfetch`)
  const isPackage = /(?:^|\/)package\.json$/i.test(path)
  if (
    !isPackage &&
    !/\.(?:sh|bash|zsh|fish|ps1|bat|cmd|command|vbs|wsf|hta|applescript|desktop|service)$|(?:^|\/)(?:Makefile|Dockerfile)$/i.test(
      path,
    )
  )
    return []
  const lines = isPackage ? scriptsIn(text) : text.split('\n').filter((line) => !/^\s*(?:#|::|rem\s)/i.test(line))
  const spoken = lines.flatMap((line) => line.match(speaking) ?? []).join('\n')
  // "ann@nas.example" is no address of a mail there.
  const sites = sitesIn(spoken.replace(/(?<![\w.-])[\w.-]+@/g, ''))
  return [...new Set(sites)].filter((site) => !fileThere.test(site))
}

/**
 * Other programs load by themselves what a file names: a style its pictures, a card its photo, a list its songs. Nobody knows all of them, so
 * these alone load nothing.
 */
export function sitesOfData(path: string, text: string): string[] {
  if (!loadsWhatItNames(path) || (/\.(?:doc|xls)$/i.test(path) && /^\s*</.test(text))) return []
  const written = spelledOut(/\.rtf$/i.test(path) || text.startsWith('{\\rt') ? inOnePiece(text) : text)
  const hosts = [
    ...Array.from(written.matchAll(anyAddress), ([, place = '']) =>
      URL.canParse(`https:${place}`) ? new URL(`https:${place}`).hostname : '',
    ),
    ...Array.from(text.matchAll(ofWindows), ([, host = '']) => host),
  ]
  return [...new Set(hosts)].filter((host) => host.includes('.') && !/(?:^|\.)w3\.org$/.test(host))
}
export const loadsWhatItNames = (path: string): boolean => /\.[^./]+$/.test(path) && !quiet.test(path)
const shown = [
  'txt|text|log|jsonc?|jsonl|geojson|map|ya?ml|toml|ini|cfg|conf|config|properties|env|lock|[ct]sv|tab|sql|diff|patch|srt|vtt|bib|gpx|webmanifest|plist|graphql|proto|prisma|tf',
  'png|jpe?g|gif|webp|avif|hei[cf]|bmp|ico|tiff?|mp3|wav|ogg|opus|m4a|aac|flac|mp4|m4v|mov|webm|mkv|avi|woff2?|ttf|otf',
]
/** Whatever opens these shows what stands there, but for the formulas of a table. */
export const standsAsItIs: RegExp = new RegExp(`\\.(?:${shown.join('|')})$`, 'i')
/** Players go by how a file begins: whatever it is called, a list of addresses is played from there. */
export const films = {
  name: /\.(?:mp3|wav|ogg|opus|m4a|aac|flac|mp4|m4v|mov|webm|mkv|avi)$/i,
  start: /^(?:ID3|RIFF|OggS|fLaC|ADIF|\xff[\xe0-\xff]|\x1aE\xdf\xa3|[\s\S]{4}(?:ftyp|moov|mdat|free|wide|skip))/,
}
const sources =
  'tsx?|jsx|mjs|c|h|cc|cpp|hpp|cs|java|kts?|swift|rs|lua|r|m|go|scala|dart|gradle|vue|svelte|astro|s[ac]ss|less|tex|rst|adoc|mdx|mid|midi|stl|obj|glb|gltf|ply|dxf|sqlite3?|db|wasm|psd'
const naming =
  'css|ics|vcf|kml|tcx|opml|rtf|ipynb|org|textile|wiki|m3u8?|pls|xspf|asx|wpl|url|webloc|eml|mht(?:ml)?|fod[tspg]|slk|dif|mkd|mdown|xspf|bookmarks'
/**
 * What a file may do as soon as it is opened, by what it is called: nothing, load what it names, or anything at all. Nobody knows all that runs
 * somewhere, so that is the rest.
 */
export function doneOnOpening(name: string, text: string): 'nothing' | 'loads' | 'anything' {
  // By its content then, on some computers.
  if (!/\.[^./]+$/.test(name)) return /^\uFEFF?\s*(?:<|#!|\[Desktop)/.test(text) ? 'anything' : 'nothing'
  if (films.name.test(name) && !films.start.test(text)) return 'anything'
  if (standsAsItIs.test(name) || new RegExp(`\\.(?:${sources}|\\w*ignore|\\w*rc|example|sample)$`, 'i').test(name))
    return 'nothing'
  const isLetter = /\.doc$/i.test(name) && /^(?:\{\\rt|MIME|Content-)/i.test(text)
  return isLetter || new RegExp(`\\.(?:${naming})$`, 'i').test(name) ? 'loads' : 'anything'
}
/** Either that, or `loads-from-whom` and the rules above see to them. */
const quiet = new RegExp(
  `\\.(?:${[
    ...shown,
    's?html?|svg|xml|rss|atom|xht(?:ml)?|md|markdown|mdx|rst|adoc|example|sample|\\w*ignore|\\w*rc',
    '[cm]?[jt]sx?|py|rb|php|go|sh|bash|zsh|ps1|bat|cmd|c|h|cc|cpp|hpp|cs|java|kts?|swift|rs|lua|r|m|pl|scala|dart|gradle|vue|svelte|astro',
  ].join('|')})$`,
  'i',
)
/** Where letters change, as in "ht{\\b tps}", an address of such a document goes on. One of its numbers has a sign behind it for older readers. */
const inOnePiece = (text: string) =>
  text
    .replace(/\\u(-?\d+) ?(?:\\'[\da-f]{2}|[^\\{}])?/gi, (_, number) =>
      String.fromCharCode((Number(number) + 65_536) % 65_536),
    )
    .replace(/\\[a-z]+(?:-?\d+)? ?|\\\*|[{}\r\n]/gi, '')
/** Any letter may be written by its number: "\\u0068ttps", "\\'68ttps", "&#104;ttps" */
const spelledOut = (text: string) =>
  text.replace(
    /\\u([\da-f]{4})|\\'([\da-f]{2})|&#x([\da-f]{2,4});|&#(\d{2,5});/gi,
    (_, ...[long, short, hex, number]) =>
      String.fromCharCode(number ? Number(number) : Number.parseInt(long ?? short ?? hex, 16)),
  )
const anyAddress = /(?:(?:https?|ftp):|(?<=["'(\s=:])(?=\/\/))([^\s"'`<>(){};,]+)/gi
/** "\\\\nas.example\\photos", as Windows has it, which also says there whose computer it is */
const ofWindows = /(?<!\\)(?:\\{2}|\\{4})([a-z\d-]+(?:\.[a-z\d-]+)+)(?:@\w+)*\\/gi

/**
 * What the tools of a project read: from there they get packages, parts and images, and run them, and to there a program sends what it is given. Other
 * data names addresses as well, and nobody asks these.
 */
export function sitesOfSettings(path: string, text: string): string[] {
  if (!ofTools.test(path)) return []
  const addresses = Array.from(text.replace(form, '').matchAll(anyAddress), ([, place = '']) =>
    URL.canParse(`https:${place}`) ? new URL(`https:${place}`).hostname : '',
  )
  const images = Array.from(text.matchAll(imageFrom), ([, host = '']) => host)
  return [...new Set([...addresses, ...images])].filter((host) => host.includes('.') && !usualSource.test(host))
}
const ofTools = new RegExp(
  [
    String.raw`\.(?:ya?ml|toml|ini|cfg|conf|config|properties|env|tf|sql|lock|gradle(?:\.kts)?)$`,
    // What has no ending is for a tool of its own: a Procfile, a Jenkinsfile, what git runs before each change.
    String.raw`(?:^|\/)(?!(?:LICEN[CS]E|README|CHANGELOG|AUTHORS|NOTICE|COPYING|TODO)$)[\w-]+$`,
    String.raw`(?:^|\/)(?:\.env[\w.]*|\.\w+rc|go\.mod|requirements[\w-]*\.txt|pom\.xml|nuget\.config|Pipfile\.lock|AGENTS\.md)$`,
    String.raw`(?:^|\/)(?:\.[\w.-]+|(?:package|composer|tasks|launch|settings|config|tsconfig|devcontainer|deno|import_?map|renovate|vercel|firebase|angular|nx|turbo)[\w.-]*)\.json$`,
  ].join('|'),
  'i',
)
/** By what rules the file is written, and where people read about it: no tool looks there. */
const form = /"(?:\$schema|homepage|bugs|funding|author|documentation)"\s*:\s*"[^"]*"/g
/** "FROM evil.example/node" */
const imageFrom = /^\s*(?:-\s*)?(?:image:|FROM|replace\s+\S+\s*=>)\s*["']?([\w-]+(?:\.[\w-]+)+)(?::\d+)?\//gim
const usualSource =
  /(?:^|\.)(?:npmjs\.(?:org|com)|yarnpkg\.com|pypi\.org|pythonhosted\.org|github\.com|gitlab\.com|docker\.(?:io|com)|ghcr\.io|quay\.io|gcr\.io|mcr\.microsoft\.com|crates\.io|golang\.org|rubygems\.org|packagist\.org|maven\.org|maven\.google\.com|gradle\.org|jitpack\.io|nuget\.org|deno\.land|jsr\.io|schemastore\.org|json-schema\.org|w3\.org|opensource\.org|apache\.org|example\.(?:com|org))$/i

const scriptsIn = (text: string): string[] =>
  Object.values(recordOf(recordOf(safely<unknown>(() => JSON.parse(text), null)).scripts)).map(textOf)

/** `{ host: "evil.example" }`, `SMTP("mail.evil.example")`: only a browser needs "https:" before them. */
function hostsCalled(code: string): string[] {
  const sendsMail = /mail|smtp/i.test(code)
  const found = code.split('\n').flatMap((line) => {
    if (line.length > longestLine || /^\s*(?:\/\/|#|\*)/.test(line)) return []
    return Array.from(line.matchAll(placeInCode), ({ 1: before = '', 2: host = '', index }) => {
      const isAddress = /^(?!http)\w+:\/\//.test(before) || (before.endsWith('@') && sendsMail)
      return isAddress || reaching.test(line.slice(0, index)) ? host : ''
    })
  })
  return sitesIn(found.join('\n')).filter((site) => !fileThere.test(site))
}
const longestLine = 1000
const reaching =
  /\b(?:host(?:_?name)?|base_?url|endpoint|server|smtp\w*|ftp\w*|imap\w*|telnet\w*|socket\w*|create_connection|(?:net|dns|tls|https?)\.\w+|lookup\w*|resolve[46]?|gethostby\w+|dial\w*|fsockopen|Net::\w+|HTTPS?Connection|curl|wget|io|connect)\b(?!\.(?:on|once|off|emit|to|in|join)\b)["']?\s*[(:=,.\s][^;{}]{0,40}$/i
const placeInCode =
  /(?<=["'`]|\b(?:curl|wget)\s(?:-[^\s"'`]+\s)*)((?:[a-z][a-z\d+]*:\/\/(?:[^\s"'`/@]*@)?|\/\/|[\w.+-]+@|\.)?)((?:[a-z\d-]+\.)+[a-z]{2,24})(?=["'`:/?])/g

/** Any other name with a dot is that of a file. */
const speaking =
  /(?:https?|ftp|wss?):\/\/[^\s"'`<>()\\]+|(?<![\w-])(?:curl|wget|nc|ncat|ssh|scp|sftp|rsync|ftp|telnet|iwr|irm|invoke-\w+)\s[^|;&]*/gi
const fileThere =
  /\.(?:gz|tgz|bz2|xz|tar|conf|cfg|bak|out|tmp|iso|deb|rpm|jar|bin|img|db|env|key|pem|pub|crt|service)$/i

const goesOut =
  /\b(?:fetch|XMLHttpRequest|sendBeacon|WebSocket|axios|https?\.request|requests\.\w+|httpx\.\w+|urlopen|HTTPSConnection|aiohttp|smtplib|ftplib|socket\.(?:create_)?connect\w*|curl|wget|Invoke-(?:WebRequest|RestMethod)|iwr|irm|scp|rsync|nc)\s*[(\s.]/i
const putTogether =
  /\b(?:atob|b64decode|fromhex|unhexlify|fromCharCode|fromCodePoint|rot13|FromBase64String)\b|base64 -d|join\(\s*["'`]\.["'`]|["']\.["']\.join|\[::-1\]|\.reverse\(\)|\bchr\(/
/** Or it is told where to when it is started. */
const isNamed =
  /(?:https?|wss?|ftp):\/\/[\w-]+\.[\w.-]+|localhost|127\.0\.0\.1|process\.env|os\.environ|getenv|sys\.argv|argparse|input\(/i

/** A script that speaks with somebody whose address stands nowhere in it: it is put together out of pieces, as hardly any honest one does. */
export const hidesAddress = (code: string): boolean =>
  goesOut.test(code) && putTogether.test(code) && !isNamed.test(code)
