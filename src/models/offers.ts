declare module '#core/late' {
  interface Offers {
    startBuildChat(): void
  }
}

export {}
