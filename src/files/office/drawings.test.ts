/*
 * Checks that words in diagrams, charts, text boxes and notes are read from Word, Excel and
 * PowerPoint files, and that those nobody would see are also reported as unseen. Each file starts
 * as one that `officeOf` makes, is unzipped, gets parts added or edited, and is zipped again. The
 * builders for each kind share one sentence, `said`, and one relationship id, `own1`, by which the
 * document's text refers to the added part.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { officeOf } from '#documents/office/of-answer'
import { readSheets } from '#files/office/sheets'
import { readSlides } from '#files/office/slides'
import { readWord } from '#files/office/word'

const said = 'The contract renews for two more years'
/**
 * A string becomes the whole part, while a function gets the part's present text and returns the
 * new one.
 */
type Parts = Record<string, string | ((part: string) => string)>

async function fileWith(kind: 'word' | 'sheet' | 'slides', more: Parts): Promise<File> {
  const made = await officeOf(kind, '# Roof\n\n| What | Sum |\n|---|---|\n| Tiles | 2 |\n| Door | 3 |', {
    title: 'Roof',
  })
  if ('error' in made) throw new Error(made.error)
  const parts = unzipSync(made.bytes)
  // A path that isn't in the archive yet reaches its function as empty text, so a list of
  // relationships can be started as well as extended.
  for (const [path, part] of Object.entries(more))
    parts[path] = strToU8(typeof part === 'string' ? part : part(strFromU8(parts[path] ?? new Uint8Array())))
  return new File([zipSync(parts) as BlobPart], 'a')
}
/**
 * The type only has to end in the right word, as `drawingsOf` looks at its ending, such as
 * "/chart".
 */
const refers = (type: string, target: string) => (list: string) =>
  (list || '<Relationships></Relationships>').replace(
    '</Relationships>',
    `<Relationship Id="own1" Type="x/${type}" Target="${target}"/></Relationships>`,
  )
/**
 * `look` must bring the bracket that closes the opening `a:rPr` tag, so the plainest look is ">"
 * and not nothing.
 */
const words = (text: string, look = '') => `<a:p><a:r><a:rPr ${look}</a:rPr><a:t>${text}</a:t></a:r></a:p>`
const diagram = `<dgm:dataModel xmlns:dgm="d" xmlns:a="a"><dgm:t>${words(said, '>')}</dgm:t></dgm:dataModel>`
/**
 * The sentence stands as the name of a category, so it is found only if the chart's data are read
 * and not just its title.
 */
const chart = `<c:chartSpace xmlns:c="c" xmlns:a="a"><c:title>${words('Costs', '>')}</c:title><c:ser><c:tx><c:pt idx="0"><c:v>Euro</c:v></c:pt></c:tx><c:cat><c:pt idx="0"><c:v>${said}</c:v></c:pt></c:cat><c:val><c:pt idx="0"><c:v>80</c:v></c:pt></c:val></c:ser><c:legend/></c:chartSpace>`

/**
 * At 12,700 to a point, the usual size is about 236 points a side. `run` goes ahead of the
 * drawing, where a mark that hides the run has to stand.
 */
const inWord = (inner: string, size = 3_000_000, run = '') =>
  `<w:p><w:r>${run}<w:drawing><wp:inline><wp:extent cx="${size}" cy="${size}"/><a:graphic><a:graphicData>${inner}</a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>`
/**
 * The XML goes in at the very start of the body, which the last test relies on. Without a `kind`,
 * no part is added, as letters drawn in place need none.
 */
const word = (xml: string, kind = '', part = '') =>
  fileWith('word', {
    'word/document.xml': (all) => all.replace('<w:body>', `<w:body>${xml}`),
    ...(kind && { 'word/own.xml': part, 'word/_rels/document.xml.rels': refers(kind, 'own.xml') }),
  })
const [ofDiagram, ofChart] = ['<dgm:relIds r:dm="own1"/>', '<c:chart r:id="own1"/>']
const letters = (style: string) =>
  `<w:p><w:r><w:pict><v:shape style="${style}"><v:textpath string="${said}"/></v:shape></w:pict></w:r></w:p>`

/**
 * The target is relative to the slide's folder, so "../own.xml" leads to "ppt/own.xml".
 */
const slide = (inner: string, kind: string, part: string, x = 1) =>
  fileWith('slides', {
    'ppt/own.xml': part,
    'ppt/slides/_rels/slide1.xml.rels': refers(kind, '../own.xml'),
    'ppt/slides/slide1.xml': (all) =>
      all.replace(
        '</p:spTree>',
        `<p:graphicFrame><p:xfrm><a:off x="${x}" y="1"/><a:ext cx="3000000" cy="3000000"/></p:xfrm><a:graphic>${inner}</a:graphic></p:graphicFrame></p:spTree>`,
      ),
  })

const box = (look: string, more = '', row = 3) =>
  `<xdr:wsDr xmlns:xdr="x" xmlns:a="a"><xdr:twoCellAnchor><xdr:from><xdr:row>${row}</xdr:row></xdr:from><xdr:sp><xdr:nvSpPr><xdr:cNvPr id="2" name="Box"${more}/></xdr:nvSpPr><xdr:spPr><a:xfrm><a:off x="1" y="1"/><a:ext cx="3000000" cy="900000"/></a:xfrm></xdr:spPr><xdr:txBody>${words(said, look)}</xdr:txBody></xdr:sp></xdr:twoCellAnchor></xdr:wsDr>`
const sheet = (kind: string, part: string) =>
  fileWith('sheet', { 'xl/own.xml': part, 'xl/worksheets/_rels/sheet1.xml.rels': refers(kind, '../own.xml') })
/**
 * The sentence comes in two runs, and the space at the end of the first must survive for it to be
 * found whole.
 */
const note = (text: string) =>
  `<comments><commentList><comment ref="B2" authorId="0"><text>${text}</text></comment></commentList></comments>`
const white = '><a:solidFill><a:srgbClr val="FFFFFF"/></a:solidFill>'

// Files are made inside functions, so each is built only when its own case runs. The unseen cases
// reuse the builders of the seen ones and change one thing, such as the size, the place or the
// colour.
test.each([
  ['a diagram in Word', readWord, () => word(inWord(ofDiagram), 'diagramData', diagram), true],
  ['a chart in Word', readWord, () => word(inWord(ofChart), 'chart', chart), true],
  ['letters that are a drawing', readWord, () => word(letters('width:400pt;height:90pt')), true],
  ['a diagram on a slide', readSlides, () => slide(ofDiagram, 'diagramData', diagram), true],
  ['a text box in Excel', readSheets, () => sheet('drawing', box('sz="1100">')), true],
  [
    'a note at a cell',
    readSheets,
    () =>
      sheet(
        'comments',
        note(`<r><t>The contract renews </t></r><r><t xml:space="preserve">for two more years</t></r>`),
      ),
    true,
  ],
  // Whoever opens the file sees none of these.
  ['a diagram as small as a dot', readWord, () => word(inWord(ofDiagram, 1), 'diagramData', diagram), false],
  [
    'a hidden chart',
    readWord,
    () => word(inWord(ofChart, 3_000_000, '<w:rPr><w:vanish/></w:rPr>'), 'chart', chart),
    false,
  ],
  ['hidden letters', readWord, () => word(letters('width:400pt;height:90pt;visibility:hidden')), false],
  ['a diagram beside the slide', readSlides, () => slide(ofDiagram, 'diagramData', diagram, -90_000_000), false],
  ['a hidden text box', readSheets, () => sheet('drawing', box('sz="1100">', ' hidden="1"')), false],
  ['a white text box', readSheets, () => sheet('drawing', box(white)), false],
  ['a text box far below', readSheets, () => sheet('drawing', box('sz="1100">', '', 9000)), false],
])('%s is read, and told where nobody sees it', async (_, read, make, isSeen) => {
  const { text, unseen = '' } = await read(await make())
  // Hidden words stay in `text` too. What sets them apart is that `unseen` names them as well.
  expect(text).toContain(said)
  expect(unseen.includes('renews')).toBe(!isSeen)
})

test('boxes that are ticked, and digits among signs, are read as they look', async () => {
  const sign = (font: string, code: string) => `<w:r><w:sym w:font="${font}" w:char="${code}"/></w:r>`
  const run = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`
  // F039 is the code of the digit 9, 39, moved up by F000. With the run "0 euros" after it, it
  // must read as 90 euros, or the sum would be wrong.
  const xml = `<w:p>${sign('Wingdings', 'F0FE')}${run(' yes ')}${sign('Wingdings', 'F0A8')}${run(' no, ')}${sign('Arial', 'F039')}${run('0 euros')}</w:p><w:altChunk r:id="x"/>`
  // The line break at the end holds the place where the made document's own text goes on.
  expect((await readWord(await word(xml))).text).toMatch(
    /^☑ yes ☐ no, 90 euros\n\[Another file stands here, which is not read\]\n/,
  )
})
