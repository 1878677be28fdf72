import type { Tell } from '#files/desk/work'
import { workOut } from '#files/office/change'
import type { OfficeResult } from '#files/office/package'
import { readSheets } from '#files/office/sheets'

/** In characters of what it says. A longer workbook is read as it is. */
const longest = 5_000_000

/** The text of a workbook. One that a script has written may have no results yet: without them, all its totals would be missing. */
export async function readWorkedOut(file: File, tell?: Tell): Promise<OfficeResult> {
  const found = await readSheets(file, tell)
  if (!found.hasOpenFormulas || found.text.length > longest) return found
  const made = await workOut(file).catch(() => null)
  return made ? readSheets(new File([made], file.name), tell) : found
}
