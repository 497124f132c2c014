/**
 * For every name and path that is shown. Signs that turn the direction of writing are no part of an
 * honest one: with one before "fdp.sh", "invoicefdp.sh" would read "invoicehs.pdf".
 */
export function visibleSigns(name: string): string {
  return name.replace(
    /\p{Bidi_Control}/gu,
    (sign) => `<U+${sign.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}>`,
  )
}
