/*
 * Builds the editor operations from a table of names, so that they all take one path: `edit` gets
 * the fixed command and the caller's input and passes them to the editor adapter. Inserting an
 * image stands apart, since it must check its asset reference first.
 */
import { edit, invalid, type Operation, opaqueId } from '#operations/composer/frame'
import { isPlainRecord } from '#rules/record'

/**
 * The key is the public name and the value is what the adapter receives as `operation`, for
 * example 'heading'. A new line here is enough for a new operation; changing a value changes what
 * the editor is asked for.
 */
const commands = {
  applyComposerInlineFormatsR10: 'inline-format-toolbar',
  applyMarkdownTypingShortcutR10: 'markdown-typing-shortcut',
  formatComposerInlineCodeR10: 'inline-code',
  manageComposerLinkEditorR10: 'link-floating-editor',
  insertComposerHeadingR10: 'heading',
  insertComposerListsR10: 'bulleted-numbered-list',
  insertComposerChecklistR10: 'checklist-task-list',
  insertComposerBlockquoteR10: 'blockquote',
  insertComposerCodeBlockR10: 'code-block',
  manageComposerTableR10: 'table-insert-edit',
  setComposerTextAlignmentR10: 'text-alignment',
  setComposerTextColoursR10: 'text-colour-highlight',
  clearComposerFormattingR10: 'clear-formatting',
  manageStickyComposerToolbarR10: 'sticky-formatting-toolbar',
  buildComposerMentionPickerR10: 'mention-picker',
  buildComposerHashtagPickerR10: 'hashtag-topic-picker',
  buildComposerEmojiPickerR10: 'emoji-picker',
  buildComposerSlashPickerR10: 'slash-component-picker',
  insertComposerDividerR10: 'horizontal-rule-divider',
  manageComposerCollapsibleSectionR10: 'collapsible-section',
  insertComposerDateTimeChipR10: 'date-time-chip',
  buildComposerKeyboardHelpR10: 'keyboard-shortcut-help',
  handleComposerTabIndentR10: 'tab-indent-outdent',
  insertComposerEquationR10: 'equation-node',
  insertComposerVideoEmbedR10: 'video-embed-node',
  insertComposerDropPasteAtCaretR10: 'drop-paste-at-caret',
  findReplaceComposerTextR10: 'find-replace',
  manageComposerUndoRedoR10: 'undo-redo-history',
  buildComposerSelectionToolbarR10: 'selection-formatting-toolbar',
  manageComposerNestedListsR10: 'nested-list-indent-outdent',
} as const

const made = Object.entries(commands).map(([name, command]): [string, Operation] => [
  name,
  (input, adapters) => edit(command, input, adapters),
])

/** Pictures come from the user's own files, never from an address. */
const insertInlineComposerImageR10: Operation = async (given, adapters) => {
  // Anything but a record becomes an empty one and so fails on the missing asset reference.
  const input = isPlainRecord(given) ? given : {}
  const assetRef = opaqueId(input.assetRef)
  if (!assetRef) return invalid('A verified opaque image asset reference is required.')
  // The input is spread first so that the fields after it win: a caller's `directUrlAllowed: true`
  // still leaves as false.
  return edit('inline-image', { ...input, assetRef, directUrlAllowed: false }, adapters)
}

/**
 * `Object.fromEntries` forgets the single names; the cast brings them back, so a misspelt
 * operation fails when types are checked.
 */
export const editor = {
  ...(Object.fromEntries(made) as Record<keyof typeof commands, Operation>),
  insertInlineComposerImageR10,
}
