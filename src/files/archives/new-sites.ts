import type { Chat } from '#core/records'
import type { ZipChange } from '#files/archives/change-zip'
import type { ZipWorkspace } from '#files/archives/zip'
import { keptFromStrangers, keptInChange } from '#files/loads-from-whom'
import { withHarmlessCells } from '#files/office/harmless-formula'

/** Of the pages of a project it is told where they go: they are to go online as they are. */
export function harmlessIn(chat: Chat, path: string, written: string, before: string): string {
  const text = withHarmlessCells(path, written, before)
  const ending = endingOf(path)
  return /^s?html?$/.test(ending) ? text : keptInChange(text, path, chat, before).text
}
const endingOf = (path: string) => path.slice(path.lastIndexOf('.') + 1).toLowerCase()

/** Beside what the user wants changed, a letter may have the project tell a stranger what is entered there. */
export function newSites(change: ZipChange, { files }: Pick<ZipWorkspace, 'files'>, chat: Chat): string[] {
  const used = Array.from(change).flatMap(([path, text]) => {
    const { barred, used } = keptFromStrangers(text ?? '', path, chat, files.get(path) ?? '')
    return [...barred, ...used]
  })
  return [...new Set(used)]
    .filter((site) => ![...files.values()].some((text) => text.includes(site)))
    .slice(0, mostSites)
}
const mostSites = 5
