import { offer, onFirstCall } from '#core/late'
import type { Chat } from '#core/records'
import { selfChatPlace160 } from '#settings/chat-copies/place'
import { dropResolver105, recordApproval105 } from '#settings/status/records'
import { checkAppUpdates76 } from '#settings/updates'

const quietAfter = 1500

/** Its file comes in a quiet moment, or when it is first needed. Until then nothing of Settings can be open. */
let frame: typeof import('#settings/open-and-close') | undefined

async function load(): Promise<typeof import('#settings/open-and-close')> {
  const loaded = await import('#settings/open-and-close')
  if (!frame) loaded.wireSettings()
  frame = loaded
  return loaded
}

/** At once if it can be, so that no frame without it comes between. */
function withFrame(act: (frame: typeof import('#settings/open-and-close')) => void): void {
  if (frame) act(frame)
  else void load().then(act)
}

const settings = {
  /** Most users have no such place, and nothing is loaded for them. */
  async writeSelfChat160(chat: Chat): Promise<void> {
    if (selfChatPlace160().on) await (await import('#settings/chat-copies/write-copies')).writeSelfChat160(chat)
  },
  /** What a page that was closed too soon has left undone. */
  async finishCopies(): Promise<void> {
    const { on, unfinished } = selfChatPlace160()
    if (on && unfinished.length > 0) await (await import('#settings/chat-copies/write-copies')).catchUp()
  },
  ...onFirstCall(() => import('#settings/chat-copies/write-copies'), 'deleteSelfChat160'),
  dropResolver105,
  recordApproval105,
  closeSettings76: () => frame?.closeSettings76(),
  closeSettingsScreen76: (id: string) => frame?.closeSettingsScreen76(id),
  leaveSettings: () => frame?.leaveSettings() ?? false,
  checkAppUpdates76,
  exportChats76: async () => (await import('#settings/backup/chats-only')).exportChats76(),
  importChats76: async (data: unknown) => (await import('#settings/backup/chats-only')).importChats76(data),
  clearAllChats76: async () => (await import('#settings/clear-and-sign-out')).clearAllChats76(),
  revokeShareLinks76: async () => (await import('#settings/clear-and-sign-out')).revokeShareLinks76(),
  openProblemReport: async (text: string) => (await import('#settings/problem-report')).openProblemReport(text),
  openSettings76: (find?: string) => withFrame(({ openSettings76 }) => openSettings76(find)),
  openSettingsScreen76: (id: string) => withFrame(({ openSettingsScreen76 }) => openSettingsScreen76(id)),
  wireSettingsRows76: () =>
    void setTimeout(
      () =>
        load()
          .then(({ getReady }) => getReady())
          .catch(() => undefined),
      quietAfter,
    ),
}
type Settings = typeof settings

declare module '#core/late' {
  interface Offers extends Settings {}
}

offer(settings)
