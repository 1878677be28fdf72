/*
 * Builds small Word files in memory, reads them with `readWord` and looks at which pictures come
 * out, and how large they are. The first set needs a picture that can be decoded, as it is cut and
 * measured again. The second goes by names alone, so a few letters can stand in for the picture.
 */
import { createRequire } from 'node:module'
import { strToU8, zipSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import { blobOf } from '#files/data-url'
import { readWord } from '#files/office/word'

const { Canvas, loadImage } = createRequire(import.meta.url)('@napi-rs/canvas')

test.each([
  ['not what was cut away from it', '<a:srcRect r="25000" b="50000"/>', '', [30, 5]],
  [
    'all of it, where it also stands as a whole',
    '<a:srcRect r="25000" b="50000"/>',
    '<a:blip r:embed="one"/>',
    [40, 10],
  ],
  ['all of it, where nothing was cut away', '<a:srcRect/>', '', [40, 10]],
])('of a picture in a Word file, a model sees the same as its reader: %s', async (_, cut, more, size) => {
  vi.stubGlobal('OffscreenCanvas', Canvas)
  // Cropping calls `close` on what it gets. Without one it would fail, fall back to the uncut
  // picture, and the first case would measure 40 by 10.
  vi.stubGlobal('createImageBitmap', async (blob: Blob) =>
    Object.assign(await loadImage(Buffer.from(await blob.arrayBuffer())), { close() {} }),
  )
  const parts = {
    'word/document.xml': `<w:document xmlns:w="w" xmlns:a="a" xmlns:r="r"><w:body><w:p><w:r><w:t>Our boat</w:t></w:r></w:p><a:blip r:embed="one"/>${cut}${more}</w:body></w:document>`,
    'word/_rels/document.xml.rels':
      '<Relationships><Relationship Id="one" Type="image" Target="media/boat.png"/></Relationships>',
  }
  const file = zipSync({
    ...Object.fromEntries(Object.entries(parts).map(([path, text]) => [path, strToU8(text)])),
    'word/media/boat.png': new Uint8Array(new Canvas(40, 10).toBuffer('image/png')),
  })
  const { images65 = [] } = await readWord(new File([file as BlobPart], 'boat.docx'))
  const { width, height } = await loadImage(Buffer.from(await blobOf(images65[0]!.dataUrl).arrayBuffer()))
  expect([width, height]).toEqual(size)
  vi.unstubAllGlobals()
})

test.each<[string, string, string, boolean]>([
  ['in plain sight', '', '', true],
  ['of a hidden line', '<w:rPr><w:vanish/></w:rPr>', '', false],
  ['as small as a dot', '', '<wp:extent cx="9" cy="9"/>', false],
  ['beside the paper', '', '<wp:posOffset>-90000000</wp:posOffset>', false],
  ['that is clear', '', '<a:blip r:embed="one"><a:alphaModFix amt="0"/></a:blip>', false],
])('a picture %s is shown to a model only if its reader sees it', async (_, look, place, isShown) => {
  // The clear picture brings its own blip. A second one after it would count as a picture in plain
  // sight.
  const blip = place.includes('a:blip') ? place : `${place}<a:blip r:embed="one"/>`
  // `look` and `place` come ahead of the blip, because whether a picture is hidden is decided when
  // its blip opens.
  const parts = {
    'word/document.xml': `<w:document xmlns:w="w" xmlns:wp="wp" xmlns:a="a" xmlns:r="r"><w:body><w:p><w:r>${look}<w:t>Our boat</w:t><w:drawing>${blip}</w:drawing></w:r></w:p></w:body></w:document>`,
    'word/_rels/document.xml.rels':
      '<Relationships><Relationship Id="one" Type="image" Target="media/boat.png"/></Relationships>',
    'word/media/boat.png': 'boat',
    'word/media/other.png': 'stands nowhere',
  }
  const file = zipSync(Object.fromEntries(Object.entries(parts).map(([path, text]) => [path, strToU8(text)])))
  const { images65 = [] } = await readWord(new File([file as BlobPart], 'boat.docx'))
  expect(images65.map(({ name }) => name)).toEqual(isShown ? ['boat.png'] : [])
})
