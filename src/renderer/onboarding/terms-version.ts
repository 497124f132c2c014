import termsOfUse from './terms-of-use.md?raw'

export const TERMS_OF_USE_MARKDOWN = termsOfUse

export function findTermsVersion(text: string): string {
  const marker = /terms-version:\s*(\d{4}-\d{2}-\d{2})/i.exec(text)
  const line = marker ?? /Last updated:\s*(\d{4}-\d{2}-\d{2})/.exec(text)
  return line?.[1] ?? 'unversioned'
}

export const TERMS_VERSION = findTermsVersion(termsOfUse)
