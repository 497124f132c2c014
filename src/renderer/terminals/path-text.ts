const IMAGE_NAME = /\.(?:png|jpe?g|webp|gif|heic|heif|tiff?)$/i

export function isImageAttachment(file: Pick<File, 'name' | 'type'>): boolean {
  return file.type.startsWith('image/') || IMAGE_NAME.test(file.name)
}

/** The image that dragged text refers to, as it is to be typed; empty when it refers to none. */
export function imageReference(uriList: string, plainText: string): string {
  const uri = uriList
    .split(/\r?\n/)
    .map((line) => line.trim())
    .find((line) => line && !line.startsWith('#'))
  const text = uri || plainText.trim()
  const isReference = /^file:\/\//i.test(text) || IMAGE_NAME.test(text.split(/[#?]/)[0]!.trim())
  return isReference ? fileUrlToLocalPath(text) : ''
}

function fileUrlToLocalPath(text: string): string {
  if (!/^file:\/\//i.test(text)) return text
  try {
    return decodeURIComponent(new URL(text).pathname).replace(/^\/(?=[A-Za-z]:\/)/, '')
  } catch {
    return text
  }
}
