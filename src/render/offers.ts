declare module '#core/late' {
  interface Offers {
    clearSelection105(): void
    wireImageViewer(): void
    wireSourcesSheet(): void
  }
}

export {}
