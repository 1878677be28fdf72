declare module '#core/late' {
  interface Offers {
    connFind76(service: string): boolean
    openConnDetail64(service: string): void
  }
}

export {}
