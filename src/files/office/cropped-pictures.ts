import { blobOf, dataUrlOf } from '#files/data-url'
import { type OfficePackage, relationsOf } from '#files/office/package'
import { readXml } from '#files/xml'

interface Picture {
  name: string
  dataUrl: string
}

/** How much is cut away on the left, above, on the right and below, of all. */
type Cut = readonly [number, number, number, number]

/** What was cut away from a picture is still in the file, and its reader doesn't see it. */
export async function asShown(office: OfficePackage, part: string, pictures: readonly Picture[]): Promise<Picture[]> {
  const cuts = pictures.length > 0 ? cutsIn(office, part) : new Map<string, Cut>()
  return Promise.all(
    pictures.map(async (picture) => {
      const cut = cuts.get(picture.name)
      return cut ? { ...picture, dataUrl: await without(picture.dataUrl, cut).catch(() => picture.dataUrl) } : picture
    }),
  )
}

/** By the name of the picture. One that also stands there as a whole is seen as a whole. */
function cutsIn(office: OfficePackage, part: string): Map<string, Cut> {
  const paths = relationsOf(office, part)
  const found = new Map<string, Cut>()
  let name = ''
  readXml(office.part(part), {
    open(tag, attributes) {
      if (tag === 'a:blip') name = paths.get(attributes['r:embed'] ?? '')?.path.replace(/^.*\//, '') ?? ''
      if (tag === 'a:blip' && name) found.set(name, found.has(name) ? whole : nothing)
      if (tag !== 'a:srcRect' || found.get(name) !== nothing) return
      const [left = 0, top = 0, right = 0, foot = 0] = ['l', 't', 'r', 'b'].map(
        (side) => Math.max(0, Number(attributes[side]) || 0) / 100_000,
      )
      found.set(name, [left, top, right, foot])
    },
    text: () => {},
    close: () => {},
  })
  return new Map(
    [...found].filter(([, cut]) => cut.some((share) => share > 0) && cut[0] + cut[2] < 1 && cut[1] + cut[3] < 1),
  )
}
const nothing: Cut = [0, 0, 0, 0]
const whole: Cut = [0, 0, 0, 0]

async function without(dataUrl: string, [left, top, right, foot]: Cut): Promise<string> {
  const picture = await createImageBitmap(blobOf(dataUrl))
  const [width, height] = [picture.width * (1 - left - right), picture.height * (1 - top - foot)].map((side) =>
    Math.max(1, Math.round(side)),
  ) as [number, number]
  const surface = new OffscreenCanvas(width, height)
  surface.getContext('2d')!.drawImage(picture, -Math.round(picture.width * left), -Math.round(picture.height * top))
  picture.close()
  const drawn = await surface.convertToBlob({ type: 'image/png' })
  return dataUrlOf(new Uint8Array(await drawn.arrayBuffer()), 'image/png')
}
