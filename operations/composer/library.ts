/*
 * Joins the composer's groups of operations into one object; if two groups share a name, the one
 * spread later wins.
 */
import { commands } from '#operations/composer/commands'
import { drafts } from '#operations/composer/drafts'
import { editor } from '#operations/composer/editor'
import { parsers } from '#operations/composer/parsers'
import { tokens } from '#operations/composer/tokens'

export const ComposerCoreR10 = {
  version: '7.0.168-r10-draft',
  ...editor,
  ...drafts,
  ...parsers,
  ...commands,
  ...tokens,
}

export { ComposerCoreR10 as operations }
