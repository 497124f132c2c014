/**
 * Spells out the signs that turn the direction of writing. For every name and path that is shown: with
 * one before "fdp.sh", "invoicefdp.sh" would read "invoicehs.pdf".
 */
export function visibleSigns(name: string): string {
  return name.replace(
    /\p{Bidi_Control}/gu,
    (sign) => `<U+${sign.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}>`,
  )
}
