/*
 * Joins six groups of search functions and a version into one object, in which a later spread
 * would replace an earlier entry of the same name.
 */
import { chunking } from '#operations/search/chunking'
import { citations } from '#operations/search/citations'
import { ranking } from '#operations/search/ranking'
import { reading } from '#operations/search/reading'
import { research } from '#operations/search/research'
import { searches } from '#operations/search/special-searches'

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
