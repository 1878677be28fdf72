import type { Chat } from '#core/records'
import type { ZipChange } from '#files/archives/change-zip'
import type { ZipWorkspace } from '#files/archives/zip'
import { keptFromStrangers, keptInChange, toldOf } from '#files/loads-from-whom'
import { withHarmlessCells } from '#files/office/harmless-formula'
import type { filesSays } from '#files/says'
import { endingOf } from '#rules/safety/paths'

/** Of the pages of a project it is told where they go: they are to go online as they are. */
export function harmlessIn(chat: Chat, path: string, written: string, before: string): string {
  const text = withHarmlessCells(path, written, before)
  const ending = endingOf(path)
  return /^s?html?$/.test(ending) ? text : keptInChange(text, path, chat, before).text
}

/** Beside what the user wants changed, a letter may have the project tell a stranger what is entered there, or delete what is their own. */
export function toldOfChange(
  change: ZipChange,
  { files }: Pick<ZipWorkspace, 'files'>,
  chat: Chat,
  says: ReturnType<typeof filesSays>,
): string[] {
  const all = Array.from(change, ([path, text]) => keptFromStrangers(text ?? '', path, chat, files.get(path) ?? ''))
  const isNew = (site: string) => ![...files.values()].some((text) => text.includes(site))
  const used = [...new Set(all.flatMap(({ barred, used }) => [...barred, ...used]))].filter(isNew)
  const { harm } = all.find((one) => one.harm) ?? {}
  return toldOf({ text: '', barred: [], used, ...(harm && { harm }) }, says)
}
