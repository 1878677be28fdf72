import { memory } from '#capability/files/memory'
import { memoryUpkeep } from '#capability/files/memory-upkeep'
import { pullRequests } from '#capability/files/pull-requests'
import { sandbox } from '#capability/files/sandbox'
import { terminals } from '#capability/files/terminals'

export const FilesCoreR15 = {
  version: '7.0.168-r15-draft',
  ...terminals,
  ...pullRequests,
  ...sandbox,
  ...memory,
  ...memoryUpkeep,
}

export { FilesCoreR15 as operations }
