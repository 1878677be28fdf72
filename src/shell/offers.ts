import { offer } from '#core/late'
import * as storageBanners from '#shell/storage-banners'

type StorageBanners = typeof storageBanners

declare module '#core/late' {
  interface Offers extends StorageBanners {
    /** Both follow the temporary mode: its banner, and the button that begins and ends it. */
    syncTempBanner187(): void
    paintTempTick76(): void
    revealInstallButtons93(): void
    bootH1103(): void
    renderStrip105(): void
    wireShake105(): void
    wireSendButton(): void
    startStallWatcher(): void
    wireEnterKey(): void
    wireLinks(): void
    wireComposer(): void
    wireAttachMenu(): void
    wireNewChat(): void
    wireSidebar(): void
    wireAppMode(): void
    wirePalette(): void
    openPalette103(): void
    wireShortcuts(): void
  }
}

offer(storageBanners)
