declare module '#core/late' {
  interface Offers {
    bindDictation105(): void
    wireMic20(): void
  }
}

export {}
