import { STORAGE } from '#core/config'
import { readDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import { claimMainTab } from '#core/main-tab'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import { bringSoon } from '#core/soon'
import { state } from '#core/state'
import { openState } from '#core/storage'
import { loadDeployment } from '#relay/deployment'
import { init } from '#shell/boot'
import { watchForSavedCopy } from '#shell/offline-copy'
import { readyToSend } from '#turn/sending/send'

// Every room's offers, rows of Settings and styles are taken up by being there: a new room touches no other file.
import.meta.glob('./*/offers.ts', { eager: true })
import.meta.glob('./*/screens.ts', { eager: true })
import.meta.glob(['./*/**/*.css', '!./**/*.late.css'], { eager: true })

watchForSavedCopy()
readyToSend()
const wasHere = readDeviceText(STORAGE) !== null
// What stands in the open chat, and what goes on in others, is told in its language from the first moment on.
const isTold = ({ id, pendingGen57 }: Chat) => id === state.currentChatId || pendingGen57 !== undefined
const readLanguages = () => Promise.all(Object.values(state.chats).filter(isTold).map(readyToSay))
const opening = openState().then(() => guard('Loading the language', readLanguages, undefined))
// An `await` out here would have the build cut the whole app into half as many files again, each of them a request.
void Promise.all([claimMainTab(), loadDeployment(), opening, wasHere && bringSoon()]).then(init)
