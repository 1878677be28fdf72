/*
 * Joins six groups of operations into one flat object, exported under two names; where groups
 * share a name, the later spread wins.
 */
import { games } from '#operations/meta-sdk/games'
import { graph } from '#operations/meta-sdk/graph'
import { inbox } from '#operations/meta-sdk/inbox'
import { mobile } from '#operations/meta-sdk/mobile'
import { schemas } from '#operations/meta-sdk/schemas'
import { serverRequests } from '#operations/meta-sdk/server-requests'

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
