import { chunking } from '#capability/search/chunking'
import { citations } from '#capability/search/citations'
import { searches } from '#capability/search/code'
import { ranking } from '#capability/search/ranking'
import { reading } from '#capability/search/reading'
import { research } from '#capability/search/research'

export const SearchCoreR13 = {
  version: '7.0.168-r13-draft',
  ...ranking,
  ...research,
  ...chunking,
  ...reading,
  ...citations,
  ...searches,
}

export { SearchCoreR13 as operations }
