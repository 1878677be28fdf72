import type { RunningWork } from '#core/running-work'
import { state } from '#core/state'
import { quoted } from '#rules/text'
import { shellPlace } from '#tools/commands/place'
import { openShells } from '#tools/commands/record'
import { sessionStop84 } from '#tools/commands/shell'

/** Shells stay open until somebody stops them. */
export function runningNow(): RunningWork[] {
  return openShells().map((shell) => ({
    id: `shell:${shell.chatId}`,
    kind: 'shell',
    title: `Shell in "${quoted(state.chats[shell.chatId]?.title || 'Chat')}"`,
    said: state.chats[shell.chatId],
    about: shellPlace(shell),
    detail: shell.history.at(-1),
    startedAt: shell.createdAt,
    lastActivityAt: shell.updatedAt,
    stop: () => sessionStop84(shell.chatId),
  }))
}
