import { STORAGE } from '#core/config'
import { readDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import { claimMainTab } from '#core/main-tab'
import { readyToSay } from '#core/says'
import { bringSoon } from '#core/soon'
import { openChat } from '#core/state'
import { openState } from '#core/storage'
import { loadDeployment } from '#relay/deployment'
import { init } from '#shell/boot'
import { watchForSavedCopy } from '#shell/worker'

// Every room's offers, rows of Settings and styles are taken up by being there: a new room touches no other file.
import.meta.glob('./*/offers.ts', { eager: true })
import.meta.glob('./*/screens.ts', { eager: true })
import.meta.glob(['./*/**/*.css', '!./**/*.late.css'], { eager: true })

watchForSavedCopy()
const wasHere = readDeviceText(STORAGE) !== null
// What stands in the open chat is painted in its language, and not in English first.
const opening = openState().then(() => guard('Loading the language', () => readyToSay(openChat()), undefined))
await Promise.all([claimMainTab(), loadDeployment(), opening, wasHere && bringSoon()])
init()
