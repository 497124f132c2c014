/**
 * Words of every script, however their accents are stored. Georgian has capitals for whole texts
 * only, and few fonts hold them.
 */
export function capitalizeWords(text: string): string {
  return text.replace(/(?<![\p{L}\p{M}\p{N}_]['’]?)(?!\p{Script=Georgian})\p{Ll}/gu, (letter) =>
    letter.toUpperCase(),
  )
}
