// The few web standards that Node and the pages both have. Nothing else of either is visible here.

declare class URL {
  constructor(address: string, base?: string)
  static canParse(address: string): boolean
  readonly href: string
  readonly origin: string
  readonly protocol: string
  readonly username: string
  readonly password: string
  readonly host: string
  readonly hostname: string
  readonly port: string
  readonly pathname: string
  readonly search: string
  readonly hash: string
}

declare class TextEncoder {
  encode(text: string): Uint8Array<ArrayBuffer>
  encodeInto(text: string, into: Uint8Array): { read: number }
}

declare function structuredClone<T>(value: T): T

declare const crypto: { randomUUID(): string }
