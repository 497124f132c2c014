import { randomBytes } from 'node:crypto'
import { rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/**
 * Leaves a document where it can be looked at. Anyone may write to the temporary folder and foresee
 * the name: the copy is a fresh file that takes the name's place, so a link there leads nowhere. The
 * answer is empty when something in that place isn't ours to replace. Fails when the folder is full or
 * can't be written to.
 */
export async function writeDebugCopy(
  fileTag: string,
  html: string,
  folder = tmpdir(),
): Promise<string> {
  const file = join(folder, `kelvo-os-constellation-${fileTag}.html`)
  const stage = `${file}.${randomBytes(6).toString('hex')}`
  try {
    await writeFile(stage, html, { flag: 'wx', mode: 0o600 })
    return await rename(stage, file).then(
      () => file,
      () => '',
    )
  } finally {
    await rm(stage, { force: true })
  }
}
