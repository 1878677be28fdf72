/*
 * Joins the scan and team operations with their version.
 */
import { scans } from '#operations/build/r8-scans'
import { teams } from '#operations/build/r8-teams'

export const BuildCoreR8 = { version: '7.0.168-r8-draft', ...scans, ...teams }

export { BuildCoreR8 as operations }
