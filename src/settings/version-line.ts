/*
 * Joins the app version and the web version into one line.
 */
import { VERSION } from '#rules/version'

export function versionLine(name = 'Vexora'): string {
  return `${name} ${VERSION.app} (web ${VERSION.webVersion})`
}
