declare module '#core/late' {
  interface Offers {
    releaseImageObjectUrl76(source: string): boolean
  }
}

export {}
