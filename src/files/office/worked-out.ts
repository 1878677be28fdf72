import type { Tell } from '#files/desk/work'
import { workOut } from '#files/office/change-workbook'
import { open } from '#files/office/opened'
import type { OfficeResult } from '#files/office/package'
import { readSheets } from '#files/office/sheets'

/** In characters of what it says. A longer workbook is read as it is. */
const longest = 5_000_000

/** The text of a workbook. One that a script has written may have no results yet: without them, all its totals would be missing. */
export async function readWorkedOut(file: File, tell?: Tell, language?: string): Promise<OfficeResult> {
  const found = await readSheets(file, tell, language)
  if (!found.ok || found.text.length > longest) return found
  const isOpen = found.hasOpenFormulas || (await open(file).catch(() => null))?.isLeftToExcel
  const made = isOpen ? await workOut(file).catch(() => null) : null
  return made ? readSheets(new File([made], file.name), tell, language) : found
}
