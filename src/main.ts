import { claimMainTab } from '#core/main-tab'
import { openState } from '#core/storage'
import { loadDeployment } from '#relay/deployment'
import { init } from '#shell/boot'

// Every room's offers, rows of Settings and styles are taken up by being there: a new room touches no other file.
import.meta.glob('./*/offers.ts', { eager: true })
import.meta.glob('./*/screens.ts', { eager: true })
import.meta.glob(['./*/**/*.css', '!./**/*.late.css'], { eager: true })

await Promise.all([claimMainTab(), loadDeployment(), openState()])
init()
