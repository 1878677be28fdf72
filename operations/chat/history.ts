/*
 * Answers requests about stored chats: deleting and restoring, filtering, overviews, exports,
 * checkpoints, branches and library backups. Filtering, the grid and the export view work only on
 * the data passed in and return it reshaped or flagged. The others check the input first and then
 * send one order to a named adapter. Checkpoint and rewind requests go through the R3 run library
 * before that, and a failure there ends them. Which of the frame's callers is used decides how the
 * data is copied: bounded, whole without secrets, or untouched.
 */
import { AgentCoreR3 } from '#operations/agent-r3/library'
import {
  archive,
  byUser,
  clean,
  clone,
  cloneAll,
  fits,
  hasReceipt,
  id,
  type Operation,
  orEmpty,
  type Result,
  ready,
  refuse,
  row,
  short,
  store,
  storeRow,
} from '#operations/chat/frame'
import { siblingOf } from '#operations/kit/adapters'
import { numberFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'

/**
 * Used for the expiry check and also sent to the adapter. 30 days are 2,592,000,000 ms. The
 * refusal text names the 30 days separately.
 */
const keptDays = 30
const dayMs = 86_400_000

const manageRecentlyDeletedChatsR9: Operation = async (given, adapters) => {
  // A bounded copy is enough here, since only short fields and the receipt are read.
  const input = recordOf(clone(recordOf(given)))
  const action = clean(input.action, 32).toLowerCase()
  const chatId = id(input.chatId)
  if (!['delete', 'undo', 'restore', 'list', 'purge-expired', 'delete-permanently'].includes(action)) {
    return refuse('invalid-action', 'A supported Recently Deleted action is required.')
  }
  const isFinal = action === 'delete-permanently'
  // Only the two deleting actions insist on a chat id at this point; the others go on with
  // whatever was given, even an empty one.
  if ((action === 'delete' || isFinal) && !chatId) return refuse('invalid-action', 'Choose a chat first.')
  // Deleting for good needs the gesture here and the receipt below. 'delete', 'list' and
  // 'purge-expired' pass without a gesture.
  if (['restore', 'undo', 'delete-permanently'].includes(action) && !byUser(null, input)) {
    return refuse('approval-required', 'A direct user action is required.')
  }
  if (isFinal && !hasReceipt(input.confirmationReceipt)) {
    return refuse('approval-required', 'Permanent deletion requires a separate confirmation receipt.')
  }
  // Refused rather than quietly carried out locally, so the caller isn't left believing that a
  // cloud copy was involved.
  if (input.cloud === true) {
    const reason =
      'Cloud backup and restore are not available here; only the existing local durable store is supported.'
    return refuse('MISSING', reason)
  }
  // Zero or an unreadable time becomes null, which skips the expiry check and is passed on as
  // null.
  const deletedAt = numberFrom(input.deletedAt) || null
  // Exactly 30 days is still in time; one millisecond more is not.
  if (action === 'restore' && deletedAt && Date.now() - deletedAt > keptDays * dayMs) {
    return refuse('expired', 'The 30-day restore window has expired.')
  }
  // Built from the checked values instead of spreading the input, so stray fields don't reach the
  // adapter.
  const order = { action, chatId, deletedAt, retentionDays: keptDays, store: 'existing-local-durable-store' }
  const confirmationReceipt = isFinal ? input.confirmationReceipt : null
  return store.call(adapters, 'manageRecentlyDeletedChats', { ...order, cloud: false, confirmationReceipt })
}

/**
 * The first match wins, so a message has exactly one kind: with a file and an image it is a
 * 'file'. An empty `files` list doesn't count.
 */
const kindOf = ({ files, imageUrl, videoUrl, widget }: Record<string, unknown>): string => {
  if (listOf(files).length > 0) return 'file'
  if (imageUrl) return 'image'
  if (videoUrl) return 'video'
  return widget ? 'widget' : 'text'
}

const noList = refuse('missing-chat-list', 'A chat list is required.')

export function filterChatHistoryR9(given?: unknown): Result {
  const { chats: all, role: asked, contentType: wanted } = recordOf(given)
  if (!Array.isArray(all)) return noList
  // Both wishes are lowercased, so 'User' finds 'user'. An empty wish lets every message through.
  const [role, contentType] = [asked, wanted].map((word) => clean(word, 32).toLowerCase())
  // Hides the imported `fits` inside this function; that one checks text lengths for the rows
  // below.
  const fits = (message: Record<string, unknown>) =>
    (!role || clean(message.role, 32).toLowerCase() === role) && (!contentType || kindOf(message) === contentType)
  // The limit applies before entries that aren't records are dropped, so a null uses up one of the
  // 5000 places.
  const chats = all
    .slice(0, 5000)
    .filter(isRecord)
    .map((chat) => {
      // `count` is taken after filtering and gives the matches, not the length of the chat. The
      // content is shortened to 1200 characters, so the result serves for display and can't
      // replace the stored messages.
      const messages = listOf(chat.messages)
        .filter(isRecord)
        .filter(fits)
        .map((message) => ({
          id: id(message.id20 || message.id),
          role: clean(message.role, 32),
          content: clean(message.content, 1200),
          ts: numberFrom(message.ts) || null,
        }))
      return { id: id(chat.id), title: id(chat.title), count: messages.length, messages }
    })
  // Chats without a match disappear. With no filter set, this still drops chats that have no
  // messages.
  const found = chats.filter(({ count }) => count > 0)
  return ready('filtered', { chats: found, role: role || null, contentType: contentType || null })
}

export function buildChatGridSkimViewR9(given?: unknown): Result {
  const { chats } = recordOf(given)
  if (!Array.isArray(chats)) return noList
  // The cut comes before the sort: the rows are the first 1000 entries in the order given, then
  // arranged newest first.
  const rows = chats
    .slice(0, 1000)
    .filter(isRecord)
    .map((chat) => {
      // An empty chat is kept, with a count of 0. A chat with neither `updated` nor `created` gets
      // 0 as its time and sorts behind the dated ones.
      const messages = listOf(chat.messages)
      return {
        id: id(chat.id),
        title: clean(chat.title || 'New Chat', 120),
        updated: numberFrom(chat.updated || chat.created) || 0,
        preview: id(recordOf(messages.at(-1)).content),
        messageCount: messages.length,
        unread: chat.hasNew76 === true,
      }
    })
    .sort((one, other) => other.updated - one.updated)
  return ready('grid-data-ready', { rows, readOnly: true, viewAdapterRequired: true })
}

/** To be looked at, whole: it is neither taken in nor sent from. */
export function openChatExportReadOnlyR9(given?: unknown): Result {
  const { document } = recordOf(given)
  // Either shape will do: a single chat with a `messages` list, or a library with a `chats`
  // record. What is inside them isn't examined.
  if (!Array.isArray(recordOf(document).messages) && !isRecord(recordOf(document).chats)) {
    return refuse('invalid-chat-export', 'The selected file is not a recognised chat export.')
  }
  // Returns the same object, neither copied nor masked, so a change made by the caller would alter
  // the original.
  return ready('read-only-export-ready', {
    document,
    readOnly: true,
    importAllowed: false,
    sendAllowed: false,
  })
}

/**
 * The run library gets `r3Adapters`, while the chat's own orders go to `adapters`. Both checkpoint
 * operations need this split.
 */
const runs = (adapters: unknown) => ({
  library: siblingOf(adapters, 'agentCoreR3', AgentCoreR3),
  own: recordOf(recordOf(adapters).r3Adapters),
})

const manageNamedConversationCheckpointsR9: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const chatId = id(input.chatId)
  if (!input.run || !chatId) return refuse('missing-chat-run', 'A verified chat-to-run association is required.')
  // Anything other than 'timeline' is treated as a replay preview, so an unknown action isn't
  // refused.
  const action = input.action === 'timeline' ? 'timeline' : 'replay-preview'
  const { library, own } = runs(adapters)
  const seen = library.manageRunCheckpointsR3(action, cloneAll(input.run), id(input.checkpointId), own)
  // The library's own refusal is returned unchanged, and no metadata is stored for a checkpoint it
  // couldn't show.
  if (recordOf(seen).ok !== true) return seen as Result
  const record = { chatId, action, checkpoint: orEmpty(input.checkpoint), r3Preview: seen }
  return store.call(adapters, 'persistNamedChatCheckpointMetadata', record, { durableStoreRequired: true })
}

/** Looked at first, then branched off, then shown: a chat is never changed for a checkpoint that isn't there. */
const rewindConversationToTurnR9: Operation = async (given, adapters) => {
  const input = recordOf(given)
  const { fileChoice } = input
  const checkpointId = id(input.checkpointId)
  if (!input.run || !checkpointId) return refuse('missing-checkpoint', 'A verified run and checkpoint are required.')
  // The file choice has no default: 'revert' or a missing value is refused, because guessing could
  // undo the user's files.
  if (input.userGesture !== true || (fileChoice !== 'keep-files' && fileChoice !== 'revert-files')) {
    const reason = 'Rewinding requires a direct action and an explicit file-revert choice.'
    return refuse('approval-required', reason)
  }
  const { library, own } = runs(adapters)
  // Copied once, so that the preview and the fork work from the same state of the run.
  const run = cloneAll(input.run)
  const preview = library.manageRunCheckpointsR3('replay-preview', run, checkpointId, own)
  if (recordOf(preview).ok !== true) return preview as Result
  const edited = { fileChoice, turnId: id(input.turnId) }
  try {
    const fork = await library.forkRunFromCheckpointR3(run, checkpointId, edited, own)
    // Without a fork there is nothing to show in the chat, so the order to the chat adapter is
    // never sent.
    if (!fork.ok) return fork
    const requiresFileRestoreAdapter = fileChoice === 'revert-files'
    const order = { chatId: id(input.chatId), fork, fileChoice, requiresFileRestoreAdapter }
    // A failing adapter is answered by the frame as 'adapter-failed'; the catch below is for
    // errors thrown by the fork.
    return store.call(adapters, 'applyConversationRewindFork', order)
  } catch {
    return refuse('rewind-failed', 'The rewind did not complete; the existing conversation remains unchanged.')
  }
}

/**
 * Null marks a value that isn't text, while an empty text stays valid. The rows test for null
 * themselves, because `fits` counts null as length 0 and lets it pass.
 */
const textOrNothing = (value: unknown): string | null => (typeof value === 'string' ? value : null)

export const history = {
  manageRecentlyDeletedChatsR9,
  filterChatHistoryR9,
  buildChatGridSkimViewR9,
  openChatExportReadOnlyR9,
  manageNamedConversationCheckpointsR9,
  rewindConversationToTurnR9,
  claimInboxMessageForNextTurnR9: row({
    adapter: 'claimInboxMessageForNextTurn',
    reads: { chatId: id, messageId: id, nextTurnId: id },
    needs: [
      [
        (ids) => !Object.values(ids).includes(''),
        'invalid-inbox-claim',
        'Chat, message and next-turn identifiers are required.',
      ],
    ],
    // The same three ids give the same key, for example c:m:t, so a repeated claim can be
    // recognised as the one already made. The check above keeps empty ids out of it.
    payload: ({ chatId, messageId, nextTurnId }) => ({
      chatId,
      messageId,
      nextTurnId,
      idempotencyKey: `${chatId}:${messageId}:${nextTurnId}`,
    }),
    fixed: { claimOnce: true },
  }),
  versionChatInstructionsR9: storeRow({
    adapter: 'versionChatInstructions',
    reads: { chatId: id, instructions: textOrNothing, previousVersionId: id },
    needs: [
      [
        ({ chatId, instructions }) => chatId !== '' && instructions !== null,
        'invalid-chat-instructions',
        'A chat id and instruction text are required.',
      ],
      fits('instructions'),
    ],
    fixed: { diffRequired: true },
  }),
  setQuietWhileWorkingR9: row({
    adapter: 'setQuietWhileWorking',
    reads: { chatId: id, enabled: (value) => value },
    needs: [
      [
        ({ chatId, enabled }) => chatId !== '' && typeof enabled === 'boolean',
        'invalid-quiet-setting',
        'A chat id and explicit enabled value are required.',
      ],
    ],
  }),
  createMessageReplyBranchR9: row({
    adapter: 'createMessageReplyBranch',
    reads: { chatId: id, parentMessageId: id, branchId: id, branchLabel: short(120) },
    needs: [
      [
        ({ chatId, parentMessageId }) => chatId !== '' && parentMessageId !== '',
        'invalid-reply-branch',
        'A chat and parent message id are required.',
      ],
    ],
    fixed: { noParentMutation: true },
  }),
  editSentMessageAndRegenerateR9: storeRow({
    adapter: 'editSentMessageAndRegenerate',
    reads: { chatId: id, messageId: id, editedContent: textOrNothing },
    needs: [
      [
        ({ chatId, messageId, editedContent }, input) =>
          byUser(null, input) && chatId !== '' && messageId !== '' && editedContent !== null,
        'user-gesture-required',
        'Editing and regenerating requires a direct action and a message id.',
      ],
      fits('editedContent'),
    ],
    fixed: { branchFromEditedMessage: true, userGesture: true },
  }),
  continueCutOffAssistantReplyR9: row({
    adapter: 'continueCutOffAssistantReply',
    reads: { chatId: id, messageId: id },
    needs: [
      [
        ({ chatId, messageId }, input) =>
          byUser(null, input) && input.cutOff === true && chatId !== '' && messageId !== '',
        'not-continuable',
        'Continue is available only for a confirmed cut-off reply and a direct user action.',
      ],
    ],
    fixed: { userGesture: true },
  }),
  backupRestoreWholeChatLibraryR9,
}

/**
 * A function declaration, so it is hoisted and `history` can refer to it above.
 */
async function backupRestoreWholeChatLibraryR9(given?: unknown, adapters?: unknown): Promise<Result> {
  const input = recordOf(given)
  const action = clean(input.action, 24).toLowerCase()
  if (!['backup', 'restore', 'validate'].includes(action)) {
    return refuse('invalid-library-action', 'Choose backup, restore or validate.')
  }
  // Only a restore replaces stored chats, so it alone needs the gesture and the receipt; 'backup'
  // and 'validate' go straight on.
  if (action === 'restore' && !(input.userGesture === true && hasReceipt(input.confirmationReceipt))) {
    const reason = 'Restoring a whole library requires a direct action and explicit confirmation.'
    return refuse('approval-required', reason)
  }
  // Uses `archive` because the other callers drop fields with secret-looking names. Here the
  // adapter's answer also comes back as it is, so a chat with a field called `token` keeps it. A
  // restore without a descriptor sends an empty object; the other actions send null.
  return archive.call(
    adapters,
    'backupRestoreWholeChatLibrary',
    { action },
    {
      localDurableStoreOnly: true,
      includeChats: true,
      validateArchive: true,
      preserveCurrentOnFailure: true,
      noNewStorageKey: true,
      // Whole: a library that came back with some of its chats would have lost the others.
      payload: action === 'restore' ? (input.archiveDescriptor ?? {}) : null,
    },
  )
}
