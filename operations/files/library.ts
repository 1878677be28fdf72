/*
 * Joins the groups of operations and a version into one flat object, where a name used twice would
 * go to the later group.
 */
import { memory } from '#operations/files/memory'
import { memoryUpkeep } from '#operations/files/memory-upkeep'
import { pullRequests } from '#operations/files/pull-requests'
import { sandbox } from '#operations/files/sandbox'
import { terminals } from '#operations/files/terminals'

export const FilesCoreR15 = {
  version: '7.0.168-r15-draft',
  ...terminals,
  ...pullRequests,
  ...sandbox,
  ...memory,
  ...memoryUpkeep,
}

export { FilesCoreR15 as operations }
