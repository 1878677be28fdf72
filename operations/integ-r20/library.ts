/*
 * Merges six groups of operations into one object, exported under two names; a key found in two
 * groups keeps the value of the later one.
 */
import { games } from '#operations/integ-r20/games'
import { graph } from '#operations/integ-r20/graph'
import { inbox } from '#operations/integ-r20/inbox'
import { mobile } from '#operations/integ-r20/mobile'
import { schemas } from '#operations/integ-r20/schemas'
import { serverRequests } from '#operations/integ-r20/server-requests'

export const IntegCoreR20 = {
  version: '7.0.168-r20-draft',
  ...graph,
  ...schemas,
  ...mobile,
  ...games,
  ...serverRequests,
  ...inbox,
}

export { IntegCoreR20 as operations }
