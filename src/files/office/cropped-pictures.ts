import { blobOf, dataUrlOf } from '#files/data-url'
import { type OfficePackage, relationsOf } from '#files/office/package'
import { isOff, readXml } from '#files/xml'

interface Picture {
  name: string
  dataUrl: string
}

/** How much is cut away on the left, above, on the right and below, of all. */
type Cut = readonly [number, number, number, number]

/**
 * What its reader sees of the pictures in a Word file. What was cut away is still in the file, and so is one that is hidden, lies beside the
 * paper or stands nowhere. The text is in these `parts`.
 */
export async function asShown(
  office: OfficePackage,
  parts: readonly string[],
  pictures: readonly Picture[],
): Promise<Picture[]> {
  const shown = pictures.length > 0 ? shownIn(office, parts) : new Map<string, Cut>()
  return Promise.all(
    pictures.flatMap((picture) => {
      const cut = shown.get(picture.name)
      const isCut = cut?.some((share) => share > 0) && cut[0] + cut[2] < 1 && cut[1] + cut[3] < 1
      const cropped = () =>
        without(picture.dataUrl, cut!).then(
          (dataUrl) => ({ ...picture, dataUrl }),
          () => picture,
        )
      return cut ? [isCut ? cropped() : picture] : []
    }),
  )
}

const nameOf = (path = '') => path.replace(/^.*\//, '')

/** By the name of the picture. One that also stands there as a whole is seen as a whole. */
function shownIn(office: OfficePackage, parts: readonly string[]): Map<string, Cut> {
  const found = new Map<string, Cut>()
  // In a drawing of its own, nothing is looked for that hides it.
  const drawings = office.paths.filter((path) => /^word\/(?:diagrams|charts|drawings)\/[^/]+\.xml$/.test(path))
  for (const path of drawings) for (const one of relationsOf(office, path).values()) found.set(nameOf(one.path), whole)
  for (const part of parts) lookFor(office, part, found)
  return found
}

function lookFor(office: OfficePackage, part: string, found: Map<string, Cut>): void {
  const paths = relationsOf(office, part)
  let [name, before]: [string, Cut | undefined] = ['', undefined]
  let [isHidden, isGone, isPlace] = [false, false, false]
  readXml(office.part(part), {
    open(tag, attributes) {
      isPlace = tag === 'wp:posOffset'
      if (tag === 'w:r') isHidden = false
      if (tag === 'w:vanish') isHidden = !isOff(attributes['w:val'])
      if (/^w:(?:drawing|pict|object)$/.test(tag)) isGone = isHidden
      if (tag === 'wp:extent') isGone ||= Math.min(Number(attributes.cx), Number(attributes.cy)) < smallest
      if (/^wp:(?:anchor|docPr)$/.test(tag)) isGone ||= !isOff(attributes.hidden ?? '0')
      const id = attributes['r:embed'] ?? attributes['r:id'] ?? attributes['r:pict']
      if (id !== undefined && !isGone) {
        name = nameOf(paths.get(id)?.path)
        before = found.get(name)
        found.set(name, before ? whole : nothing)
      }
      if (tag === 'a:alphaModFix' && Number(attributes.amt) < clear && !isGone) {
        if (before) found.set(name, before)
        else found.delete(name)
      }
      if (tag !== 'a:srcRect' || found.get(name) !== nothing) return
      const [left = 0, top = 0, right = 0, foot = 0] = ['l', 't', 'r', 'b'].map(
        (side) => Math.max(0, Number(attributes[side]) || 0) / 100_000,
      )
      found.set(name, [left, top, right, foot])
    },
    text(said) {
      if (isPlace) isGone ||= !(Math.abs(Number(said)) < farthest)
    },
    close: () => {},
  })
}
const nothing: Cut = [0, 0, 0, 0]
const whole: Cut = [0, 0, 0, 0]
/** Of these, a point has 12,700. */
const smallest = 50_000
/** No paper is wider or higher: half a metre. */
const farthest = 18_000_000
/** In thousandths of a hundredth. */
const clear = 10_000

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
