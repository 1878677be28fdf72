/*
 * Offers the signed-in user's own OneDrive through the shared drive operations, by giving driveAt
 * the path they start from.
 */
import type { onedrive as leg } from '#connectors/operations/onedrive'
import { graphBase } from '../graph'
import { asSignedIn } from '../named'
import { driveAt } from '../one-drive'
import { at, type Service } from '../service'

export const onedrive: Service<typeof leg> = {
  base: graphBase,
  headers: asSignedIn,
  ops: driveAt(() => at`/me/drive`),
  largestFile: 4_000_000,
}
