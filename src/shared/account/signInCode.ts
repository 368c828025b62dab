import { plainText } from '../values'

export const CODE_LENGTH = 6

/** Signs in to the development account of an unpackaged build, and nowhere else. */
export const DEVELOPMENT_CODE = '123456'

/** Only the digits of what was typed or pasted. */
export function cleanCode(value: unknown): string {
  return plainText(value).replace(/\D/g, '').slice(0, CODE_LENGTH)
}
