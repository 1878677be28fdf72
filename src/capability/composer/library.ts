/*
 * Spreads five groups of operations into one object after its version; a name found twice keeps
 * its last meaning.
 */
import { commands } from '#capability/composer/commands'
import { drafts } from '#capability/composer/drafts'
import { editor } from '#capability/composer/editor'
import { parsers } from '#capability/composer/parsers'
import { tokens } from '#capability/composer/tokens'

export const ComposerCoreR10 = {
  version: '7.0.168-r10-draft',
  ...editor,
  ...drafts,
  ...parsers,
  ...commands,
  ...tokens,
}

export { ComposerCoreR10 as operations }
