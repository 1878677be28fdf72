const tails = new Map<string, Promise<unknown>>()

/** Runs the requests of one chat strictly one after another; those of other chats don't wait for them. */
export function serialiseChat<Result>(
  chatId: string | null | undefined,
  request: (before?: unknown) => Promise<Result> | Result,
): Promise<Result> {
  const key = String(chatId ?? 'default')
  const link = (tails.get(key) ?? Promise.resolve()).then(request)
  // One that fails must not hold up the next.
  tails.set(
    key,
    link.catch(() => undefined),
  )
  return link
}
