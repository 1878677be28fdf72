import { state } from '#core/state'
import { RELAY65 } from '#relay/deployment'
import { state as fleet, nodeBase76 } from '#relay/nodes'
import type { PageCopies } from '#rules/builds/build-shelf'

/** Each request for a page shows the secret of this device, and a record may name any server. */
export const ownServer = (base: string | null): string | undefined =>
  [RELAY65, ...fleet.cfg.nodes].find((own) => nodeBase76(own) === nodeBase76(base))

const isId = /^[A-Za-z\d]{12}$/

/**
 * What a file may tell of where an app is online: by the names that our own servers give, and by no address. Otherwise whoever
 * comes to a new phone with their backup would hear that an app is offline which everybody can still open. A page that is known
 * here as that of another app stays that one's.
 */
export function pagesHere(job: string | null | undefined, { hostedId, nodeId, nodeBase75 }: PageCopies): PageCopies {
  const isOfOther = (page: string) =>
    state.jobShelf20.some((one) => one.id !== (job ?? null) && [one.hostedId, one.nodeId].includes(page))
  const known = (page: string | null) => (page && isId.test(page) && !isOfOther(page) ? page : null)
  const [own, copy, node] = [known(hostedId), known(nodeId), (nodeBase75 && ownServer(nodeBase75)) || null]
  const hasCopy = copy && node
  return {
    workerUrl: own && `${RELAY65}/pages/${own}`,
    nodeUrl: hasCopy && `${nodeBase76(node)}/pages/${copy}`,
    hostedId: own,
    nodeId: hasCopy && copy,
    nodeBase75: hasCopy && node,
  }
}
