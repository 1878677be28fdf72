/*
 * Gives each picture of a conversation a path under images/, names the latest of these paths to
 * whoever writes a file, and copies into the build those that its text files mention. The paths
 * are worked out from the chat anew each time, so the prompt and the later copying agree only as
 * long as both go through the same numbering.
 */
import type { BuildJob } from '#builder/job/job-record'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { firstShown, type Given, picturesIn } from '#documents/pictures'
import { fileNameOf } from '#rules/builds/names'
import { textOf } from '#rules/text'

const mostTold = 12
const showsPictures = /\.(?:html?|css|[jt]sx?|vue|svelte|md)$/i

/** The pictures of a conversation, by the paths that they have in its project. */
function givenIn(chat: Chat): Map<string, Given> {
  const given = new Map<string, Given>()
  for (const picture of picturesIn(chat)) {
    const [, stem = '', ending = ''] = /^(.*?)(?:\.(\w+))?$/s.exec(picture.name) ?? []
    const kind = /^(?:png|gif)$/i.test(ending) ? ending.toLowerCase() : 'jpg'
    const name = fileNameOf(stem) || 'picture'
    let path = `images/${name}.${kind}`
    // If two pictures come to images/cat.png, the second is put at images/cat-2.png.
    for (let next = 2; given.has(path); next += 1) path = `images/${name}-${next}.${kind}`
    given.set(path, picture)
  }
  return given
}

/** What the writer of a file is told of them. */
export function givenPictures(chat: Chat, path: string): string {
  const paths = showsPictures.test(path) ? [...givenIn(chat).keys()].slice(-mostTold) : []
  return paths.length > 0
    ? `\n\n[PICTURES from the user, the latest last: ${paths.join(', ')}. Where the user wants one shown, refer to it by this path: it is put there.]`
    : ''
}

/** Those that the files refer to become part of the project. */
export async function takeGivenPictures(chat: Chat, job: BuildJob): Promise<void> {
  const { files = {}, binaryFiles116: binary = {} } = job
  const texts = Object.entries(files).flatMap(([path, text]) => (binary[path] ? [] : textOf(text)))
  for (const [path, { forms }] of givenIn(chat)) {
    // A path that the build already has is never overwritten.
    if (Object.hasOwn(files, path) || !texts.some((text) => text.includes(path))) continue
    const picture = await guard('Putting a picture into a build', () => firstShown(path, forms), null)
    // Only what follows ";base64," is stored; a picture without that part is skipped and its path
    // stays unfilled.
    const content = textOf(picture?.dataUrl).split(';base64,')[1]
    if (!content) continue
    job.files = { ...job.files, [path]: content }
    job.binaryFiles116 = { ...job.binaryFiles116, [path]: true }
  }
}
