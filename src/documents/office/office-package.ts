import { Xml, xml } from '#documents/office/xml'
import { base64Of } from '#rules/media/base64'

export type Entry = readonly [path: string, content: string | Xml | Uint8Array]

/** What an archive is written and read with. */
export interface Zip {
  write(entries: readonly Entry[]): Promise<Uint8Array>
  read(bytes: Uint8Array): Promise<readonly (readonly [path: string, content: Uint8Array])[]>
}

export const noZip = 'The project packer (fflate) is unavailable.'

/** The one that the app brings along, or null where it couldn't be loaded. */
export async function ownZip(): Promise<Zip | null> {
  const fflate = await import('fflate').catch(() => null)
  if (!fflate) return null
  return {
    async write(entries) {
      // Flat names: nested records would become entries for folders, and Word offers to repair such a file.
      const files = Object.fromEntries(
        entries.map(([path, content]) => [
          path,
          content instanceof Uint8Array ? content : fflate.strToU8(String(content)),
        ]),
      )
      // Higher levels take more than twice as long for sheets, and make them no smaller.
      return fflate.zipSync(files, { level: 5 })
    },
    read: async (bytes) => Object.entries(fflate.unzipSync(bytes)),
  }
}

/** A part of a package, and how the package knows it. */
export interface Part {
  path: string
  content: Xml | Uint8Array
  /** What Office calls its kind. Without one, its ending says it. */
  type?: string
}

const office = 'application/vnd.openxmlformats-officedocument'
const kinds: Readonly<Record<string, string>> = {
  rels: 'application/vnd.openxmlformats-package.relationships+xml',
  xml: 'application/xml',
  json: 'application/json',
  png: 'image/png',
  jpg: 'image/jpeg',
  gif: 'image/gif',
  bmp: 'image/bmp',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
}

/** Every part begins with this line. */
const declaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'

export interface Written {
  bytes: Uint8Array
  base64: string
}

/** Packs the parts of a document with all that every Office package has: what its parts are, its title and its maker. */
export async function writePackage(zip: Zip, main: string, title: string, parts: readonly Part[]): Promise<Written> {
  const all: Part[] = [...parts, ...properties(title)]
  const endings = new Set(['rels', 'xml', ...all.map(({ path }) => path.slice(path.lastIndexOf('.') + 1))])
  const types = xml`
    <Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">
      ${[...endings].map((ending) => xml`<Default Extension="${ending}" ContentType="${kinds[ending]}"/>`)}
      ${all.map(({ path, type }) => type && xml`<Override PartName="/${path}" ContentType="${fullType(type)}"/>`)}
    </Types>`
  const entries: Part[] = [
    { path: '[Content_Types].xml', content: types },
    {
      path: '_rels/.rels',
      content: relationships([
        ['rId1', 'officeDocument', main],
        ['rId2', 'core-properties', 'docProps/core.xml'],
        ['rId3', 'extended-properties', 'docProps/app.xml'],
      ]),
    },
    ...all,
  ]
  const bytes = await zip.write(
    entries.map(({ path, content }) => [path, content instanceof Xml ? declaration + content : content]),
  )
  return { bytes, base64: base64Of(bytes) }
}

const fullType = (type: string) => (type.startsWith('application/') ? type : `${office}.${type}+xml`)

const isOfPackage = (kind: string) => kind === 'core-properties'

export type Relationship = readonly [id: string, kind: string, target: string]

/** What a part has to do with others. */
export function relationships(list: readonly Relationship[]): Xml {
  const place = (kind: string) =>
    isOfPackage(kind)
      ? 'http://schemas.openxmlformats.org/package/2006/relationships/metadata'
      : 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
  return xml`
    <Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">
      ${list.map(([id, kind, target]) => {
        // All others lie in the package itself.
        const outside = kind === 'hyperlink' && xml` TargetMode="External"`
        return xml`<Relationship Id="${id}" Type="${place(kind)}/${kind}" Target="${target}"${outside}/>`
      })}
    </Relationships>`
}

function properties(title: string): Part[] {
  return [
    {
      path: 'docProps/core.xml',
      type: 'application/vnd.openxmlformats-package.core-properties+xml',
      content: xml`
        <cp:coreProperties
          xmlns:cp="http://schemas.openxmlformats.org/package/2006/metadata/core-properties"
          xmlns:dc="http://purl.org/dc/elements/1.1/"
          xmlns:dcterms="http://purl.org/dc/terms/"
          xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">
          <dc:title>${title}</dc:title>
          <dc:creator>Vexora</dc:creator>
        </cp:coreProperties>`,
    },
    {
      path: 'docProps/app.xml',
      type: 'extended-properties',
      content: xml`
        <Properties xmlns="http://schemas.openxmlformats.org/officeDocument/2006/extended-properties">
          <Application>Vexora</Application>
        </Properties>`,
    },
  ]
}

/** The theme of decks and workbooks, without which charts lose their colours. */
export function theme(): Xml {
  const colours = {
    dk2: '1F497D',
    lt2: 'EEECE1',
    accent1: '4F81BD',
    accent2: 'C0504D',
    accent3: '9BBB59',
    accent4: '8064A2',
    accent5: '4BACC6',
    accent6: 'F79646',
    hlink: '0000FF',
    folHlink: '800080',
  }
  const fill = xml`<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>`
  const font = xml`<a:latin typeface="Calibri"/><a:ea typeface=""/><a:cs typeface=""/>`
  // Fewer than three of each, and Office offers to repair the file.
  const thrice = (style: Xml) => [style, style, style]
  return xml`
    <a:theme xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" name="Vexora Theme">
      <a:themeElements>
        <a:clrScheme name="Vexora">
          <a:dk1><a:sysClr val="windowText" lastClr="000000"/></a:dk1>
          <a:lt1><a:sysClr val="window" lastClr="FFFFFF"/></a:lt1>
          ${Object.entries(colours).map(([name, value]) => new Xml(`<a:${name}><a:srgbClr val="${value}"/></a:${name}>`))}
        </a:clrScheme>
        <a:fontScheme name="Vexora">
          <a:majorFont>${font}</a:majorFont>
          <a:minorFont>${font}</a:minorFont>
        </a:fontScheme>
        <a:fmtScheme name="Vexora">
          <a:fillStyleLst>${thrice(fill)}</a:fillStyleLst>
          <a:lnStyleLst>${thrice(xml`<a:ln w="9525">${fill}</a:ln>`)}</a:lnStyleLst>
          <a:effectStyleLst>${thrice(xml`<a:effectStyle><a:effectLst/></a:effectStyle>`)}</a:effectStyleLst>
          <a:bgFillStyleLst>${thrice(fill)}</a:bgFillStyleLst>
        </a:fmtScheme>
      </a:themeElements>
    </a:theme>`
}
