/*
 * Keeps memories in order: drops repeats, proposes new ones, sorts out what has expired and
 * shortens conversations. The functions at the top work out an answer from their input alone, or
 * stop at a proposal or preview until the user has agreed. The rows at the bottom, and the two
 * used by functions, declare how fields are read, what has to hold and which adapter then gets
 * them. Answers through `row` lose their secrets on the way back, while those through `storeRow`
 * return as the store gave them.
 */
import { saidOutright } from '#memory/facts/learn-by-words'
import {
  clone,
  cloneAll,
  clones,
  fits,
  id,
  ids,
  invalid,
  isYes,
  needs,
  needsYes,
  numberOr,
  present,
  type Result,
  ready,
  record,
  records,
  refuse,
  row,
  storeRow,
  text,
  textOr,
  tooLong,
  unapproved,
  upTo,
  upToIds,
  within,
} from '#operations/files/frame'
import { type Adapters, siblingOf } from '#operations/kit/adapters'
import { relativePath } from '#operations/kit/files'
import { type Given, textFrom } from '#operations/kit/read'
import { isRecord, recordOf } from '#rules/record'
import { oneLine } from '#rules/text'
import { hideSecrets } from '#tools/guard/secrets'

/**
 * Counted in characters of the text as given, for articles and memory files alike. One more is
 * refused, not cut.
 */
const mostOfFile = 20_000

/** The newest of what says the same stays. Nothing is written before the user has seen it. */
function consolidateDurableMemoryR15(input?: Given<'facts'>) {
  // The number in a made-up id is the place in the input, from 1, because it is given before
  // anything is filtered or sorted. Sorting has to come before the search for repeats, which keeps
  // the first it meets. Facts without a time count as 0 and go last, in the order they came.
  const facts = records(recordOf(input).facts)
    .map((fact, index) => ({
      id: id(fact.id) || `fact-${index + 1}`,
      // Only what says the same to its end is the same.
      text: text(fact.text, Number.POSITIVE_INFINITY),
      source: id(fact.source),
      updatedAt: numberOr(fact.updatedAt, 0),
    }))
    .filter((fact) => fact.text)
    .sort((one, other) => other.updatedAt - one.updatedAt)
  const known = new Set<string>()
  const kept = facts.filter((fact) => {
    const said = oneLine(fact.text).toLowerCase()
    // `add` returns the set, which is truthy, so a text is kept the first time and noted in the
    // same step.
    return !known.has(said) && known.add(said)
  })
  // Taken before the cut to 200, so candidates that only fall off the end are not counted as
  // repeats.
  const removedExactDuplicates = facts.length - kept.length
  const terms = { committed: false, requiresReview: true }
  return ready({ candidates: kept.slice(0, 200), removedExactDuplicates, ...terms }, 'review-required')
}

/** What a message says outright about its writer, as the chat itself would learn it. */
function extractMemoryNote103(message: string) {
  // Without a name, `identity` is null, so the caller's test for an empty proposal works on the
  // three fields alike.
  const { name, preference, fact } = saidOutright(message)
  return { identity: name?.text ?? null, preference, fact }
}

async function proposeAutoMemoryUpdatesR15(input?: Given<'messages'>, adapters?: Adapters | null): Promise<Result> {
  const messages = records(recordOf(input).messages, 100)
  if (messages.length === 0) return refuse('MISSING', 'The messages to learn from must be provided.')
  // Without adapters the function above does the reading. Another reader has to offer the same
  // method name.
  const reader = siblingOf(adapters, 'memory103', { extractMemoryNote103 })
  // What the reader returns is copied without secrets before it is tested, and a message that
  // yields nothing leaves no proposal.
  const proposals = messages
    .filter(({ role }) => role === 'user')
    .map((message) => ({
      sourceMessageId: id(message.id),
      proposal: recordOf(clone(reader.extractMemoryNote103?.(text(message.content || message.text, 4000)))),
      status: 'awaiting-review',
    }))
    .filter(({ proposal: { identity, preference, fact } }) => Boolean(identity || preference || fact))
  return ready({ proposals: proposals.slice(0, 50), autoApplied: false }, 'review-required')
}

/**
 * Sends `confirmed: true` whatever it is given, so it may only be called once the approval has
 * been checked.
 */
const saveStyleRule = row({
  adapter: 'saveStyleRule',
  reads: { rule: upTo(3000) },
  fixed: { confirmed: true },
  absent: 'The store of style rules is not available.',
})

async function reflectStyleRulesFromFeedbackR15(
  given?: Given<'feedback' | 'userApproved'>,
  adapters?: Adapters | null,
): Promise<Result> {
  const { feedback, userApproved } = recordOf(given)
  const rule = text(feedback, 3000)
  if (!rule) return invalid('Style feedback is required.')
  // Has to look at the feedback as it was given: `rule` is already cut to 3000, so the row could
  // not tell that a longer rule had lost its end.
  if (textFrom(feedback).length > 3000) return invalid(tooLong)
  return userApproved === true
    ? saveStyleRule({ rule }, adapters)
    : ready({ rule, status: 'awaiting-review', autoApplied: false }, 'review-required')
}

/** What has run out is only left out of answers. To delete it is for the store. */
function applyPerFactMemoryExpiryR15(given?: Given<'facts' | 'now'>) {
  const input = recordOf(given)
  // 0 counts as not given, here and for `expiresAt`: a `now` of 0 means the present, and a fact
  // with an expiry of 0 never runs out.
  const now = numberOr(input.now, Date.now())
  const facts = records(input.facts)
    .map((fact) => {
      const expiresAt = numberOr(fact.expiresAt, null)
      const expired = expiresAt !== null && expiresAt <= now
      const action = expired ? 'exclude-from-recall' : 'retain'
      return { id: id(fact.id), text: text(fact.text, 1000), expiresAt, expired, action }
    })
    .filter((fact) => fact.id && fact.text)
  // Counts only facts that are returned. One without an id or a text is gone by now, expired or
  // not.
  const expiredCount = facts.filter(({ expired }) => expired).length
  return ready({ facts, expiredCount, deletionRequiresStoreAdapter: true }, 'evaluated')
}

/** Each sees what its own list names. */
function projectMemoryPerSeatR15(given?: Given<'seats' | 'memories'>) {
  const input = recordOf(given)
  // The cleaned id serves for the comparison, and the memory beside it is still the whole record.
  const memories = records(input.memories).map((memory) => [id(memory.id), memory] as const)
  const seats = records(input.seats, 50)
    .map((seat) => {
      // `ids` drops what is empty, so a memory without a valid id matches no seat.
      const allowed = new Set(ids(seat.allowedMemoryIds, 200))
      const seen = memories.filter(([name]) => allowed.has(name))
      // Copied once per seat, so a change to what one seat got does not show up at another. The
      // order is that of the memories, not of the list.
      return { seatId: id(seat.seatId), memories: seen.map(([, memory]) => clone(memory)) }
    })
    .filter(({ seatId }) => seatId)
  return ready({ seats, sharedStoreMutated: false }, 'projected')
}

/** The oldest answers of tools go first, and nothing but those. What stays is whole. */
function pruneOldToolMessagesByContextR15(given?: Given<'messages' | 'maxChars'>) {
  const input = recordOf(given)
  const maxChars = within(1000, 200_000, 60_000)(input.maxChars)
  const messages = present(input.messages, Number.POSITIVE_INFINITY)
  const fields = messages.map(recordOf)
  // Only the content counts, or the text where there is no content. Roles and other fields take no
  // room in this sum.
  const sizes = fields.map(({ content, text: written }) => textFrom(content || written).length)
  let remainingChars = sizes.reduce((sum, size) => sum + size, 0)
  // Goes from the oldest on and lowers the sum as it goes, so the first message that brings it
  // within the limit is the last to be removed. With 500, 400 and 300 characters and room for
  // 1000, only the first goes. If too few messages come from tools, the rest stays above the
  // limit.
  const removedIndexes = fields.flatMap(({ role }, index) => {
    if (remainingChars <= maxChars || (role !== 'tool' && role !== 'function')) return []
    remainingChars -= sizes[index]!
    return [index]
  })
  const removed = new Set(removedIndexes)
  const kept = messages.filter((_, index) => !removed.has(index))
  return ready({ messages: kept, removedIndexes, remainingChars, durableLogUntouched: true }, 'prepared')
}

/**
 * Handed on and shown as a name, never called here. The preview and the real run share it so that
 * they can't name different functions.
 */
const foldName = 'Vexora132.runCompactionFold'

/**
 * `chat` goes through as it is and the state loses only its secrets. `whole` spares both the
 * shortened copy of a payload, which would end a conversation after 500 messages. The approval is
 * fixed here, so the function below has to check it first.
 */
const compact = storeRow({
  adapter: 'compactWithPreservedState',
  reads: { chat: (value) => value, preservedState: (value) => cloneAll(record(value)) },
  whole: ['chat', 'preservedState'],
  fixed: { existingCompactionFunction: foldName, confirmed: true },
  absent: 'The compaction that keeps the state of a conversation is not available.',
})

async function compactStatePreservingConversationR15(
  given?: Given<'chat' | 'state' | 'previewOnly' | 'confirmed'>,
  adapters?: Adapters | null,
): Promise<Result> {
  const { chat, state, previewOnly, confirmed } = recordOf(given)
  // Is false for what is no record and empty for one without a valid id. Both are refused in the
  // next line.
  const chatId = isRecord(chat) && id(chat.id)
  if (!chatId) return invalid('A chat record with a stable id is required.')
  // Comes before the approval, since a preview runs nothing and asks no adapter. Its copy of the
  // state is the shortened one, so a long state is shown only in part.
  if (previewOnly === true) {
    const preservedState = clone(record(state))
    return ready({ chatId, preservedState, existingCompactionFunction: foldName, executed: false }, 'preview')
  }
  if (confirmed !== true) return unapproved('State-preserving compaction needs an explicit run approval.')
  return compact({ chat, preservedState: state }, adapters)
}

/**
 * The order matters: memory files take the first three and so leave out `chat`. A new scope for
 * files has to stand before it.
 */
const scopes = ['global', 'project-shared', 'project-private', 'chat']

/**
 * Layers without a valid id are dropped here, so a list of nothing but those fails the later
 * demand for at least one layer.
 */
const layersFrom = (value: unknown) =>
  records(value, 20)
    .map((layer) => ({
      id: id(layer.id),
      scope: text(layer.scope, 40),
      priority: within(0, 100, 0)(layer.priority),
      itemIds: ids(layer.itemIds, 100),
    }))
    .filter((layer) => layer.id)

/**
 * In these rows `upTo` cuts a text while `fits` measures the input as it was given. Together they
 * refuse a text that is too long, such as a diary note of 2001 characters, where `upTo` alone
 * would store it without its end. Content that has to arrive complete is also named in `whole`.
 */
export const memoryUpkeep = {
  consolidateDurableMemoryR15,
  proposeAutoMemoryUpdatesR15,
  reflectStyleRulesFromFeedbackR15,
  applyPerFactMemoryExpiryR15,
  projectMemoryPerSeatR15,
  pruneOldToolMessagesByContextR15,
  compactStatePreservingConversationR15,

  buildAgentKnowledgeWikiR15: row({
    adapter: 'buildAgentKnowledgeWiki',
    reads: { chatRefs: upToIds(100), facts: (value) => clones(value, 100) },
    // The adapter knows the facts by another name than the caller does.
    payload: ({ chatRefs, facts }) => ({ chatRefs, sourceFacts: facts }),
    fixed: { requireReview: true },
    absent: 'The wiki of what agents learned is not available.',
  }),

  convertResolvedChatToKnowledgeArticleR15: row({
    adapter: 'saveKnowledgeArticle',
    reads: { chatId: id, title: upTo(200), content: (value) => hideSecrets(textFrom(value)) },
    needs: [
      needs(['chatId', 'title', 'content'], 'A resolved chat id, title and content are required.'),
      fits('content', mostOfFile),
      needsYes(['resolved', 'userApproved'], 'A resolved chat becomes an article only after explicit review approval.'),
    ],
    whole: ['content'],
    fixed: { source: 'resolved-chat', userApproved: true },
    absent: 'The store of knowledge articles is not available.',
  }),

  writeMemoryFactViaToolR15: row({
    adapter: 'writeCanonicalMemoryFact',
    reads: {
      text: upTo(2000),
      scope: textOr('global', 30),
      // Null stands for a fact that does not run out, and 0 is read the same way.
      expiresAt: (value) => numberOr(value, null),
      sourceRef: id,
    },
    needs: [
      [
        (fields) => Boolean(fields.text) && scopes.includes(fields.scope),
        'invalid-input',
        'A memory fact and valid scope are required.',
      ],
      fits('text', 2000),
      needsYes(['confirmed'], 'A memory write tool call requires explicit user confirmation.'),
    ],
    fixed: { confirmed: true },
    absent: 'The store of memories is not available.',
  }),

  manageTieredMemoryFilesR15: storeRow({
    adapter: 'manageTieredMemoryFiles',
    reads: { action: textOr('read', 20), scope: upTo(30), path: relativePath, content: textFrom, projectId: id },
    needs: [
      [
        ({ scope, path }) => Boolean(path) && scopes.slice(0, 3).includes(scope),
        'invalid-input',
        'Choose a memory tier and a safe relative path.',
      ],
      fits('content', mostOfFile),
    ],
    whole: ['content'],
    absent: 'The memory files are not available.',
  }),

  manageMemoryReviewQueueR15: row({
    adapter: 'manageMemoryReviewQueue',
    reads: { action: textOr('list', 20), factId: id, confirmed: isYes },
    needs: [
      [
        ({ action, factId }) => action === 'list' || (['approve', 'discard'].includes(action) && Boolean(factId)),
        'invalid-input',
        'Choose list, approve or discard; approve/discard require a fact id.',
      ],
      [
        ({ action, confirmed }) => action === 'list' || confirmed,
        'approval-required',
        'Approving or discarding a memory fact requires confirmation.',
      ],
    ],
    absent: 'The queue of memories to review is not available.',
  }),

  manageMultiLayerMemoryR15: row({
    adapter: 'manageMultiLayerMemory',
    reads: { action: textOr('preview', 20), layers: layersFrom },
    needs: [[({ layers }) => layers.length > 0, 'invalid-input', 'At least one memory layer is required.']],
    fixed: { canonicalStoreRequired: true },
    absent: 'The store of memories is not available.',
  }),

  manageMoodDiaryR15: row({
    adapter: 'manageMoodDiary',
    reads: {
      action: textOr('append', 20),
      mood: upTo(80),
      note: upTo(2000),
      // An entry without a time, or with 0, is dated to the moment it is read.
      at: (value) => numberOr(value, Date.now()),
    },
    needs: [
      [
        ({ action, mood, note }) => action !== 'append' || Boolean(mood || note),
        'invalid-input',
        'Provide a mood label or journal note.',
      ],
      fits('note', 2000),
      [
        (_, input) => input.explicitConsent === true,
        'consent-required',
        'Diary entries are personal and are not stored without explicit consent.',
      ],
    ],
    fixed: { localFirst: true },
    absent: 'The diary is not available.',
  }),

  writeAgentSessionNoteR15: row({
    adapter: 'writeAgentSessionNote',
    reads: { sessionId: id, note: upTo(3000) },
    needs: [needs(['sessionId', 'note'], 'An agent-session id and note are required.'), fits('note', 3000)],
    fixed: { appendOnly: true },
    absent: 'The log of agent sessions is not available.',
  }),
}
