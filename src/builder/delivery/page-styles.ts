import { folderOf, hostedAssetUri83, projectFile, textUri } from '#builder/delivery/assets'
import type { BuildJob } from '#builder/job/job-record'
import { textOf } from '#rules/text'

const references =
  /url\(\s*(?:"([^"\n]*)"|'([^'\n]*)'|([^"'()\s][^()\s]*))\s*\)|(@import\s+)(?:"([^"\n]*)"|'([^'\n]*)')/gi

/**
 * A style with the project's own pictures and fonts inside. `folders`: where a reference is looked for. `open`: the sheets
 * that this one stands in, each of which may load another.
 */
export function styleText(
  job: BuildJob,
  text: string,
  folders: readonly string[],
  open: readonly string[] = [],
): string {
  return text.replace(references, (whole, ...groups: (string | undefined)[]) => {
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
