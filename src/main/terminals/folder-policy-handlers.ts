import type { FolderPolicy, FolderPolicyPatch } from '../../shared/terminals/persistence.ts'
import { record } from '../../shared/values.ts'
import { envelope, type Handlers } from '../application/handlers.ts'
import {
  canonicalRoot,
  DEFAULT_POLICY,
  type FolderPolicyStore,
  HOST_LOCAL,
} from './folder-policy.ts'

/** Where a persistent session may run. A page can't add to them. */
const FOLDER_POLICY_HOSTS: ReadonlySet<unknown> = new Set([HOST_LOCAL])

export function folderPolicyHandlers(
  policies: FolderPolicyStore,
  defaultFolder: () => string,
  onChange: () => void,
): Handlers<'kelvo:getFolderPolicy' | 'kelvo:setFolderPolicy'> {
  const answer = <Policy extends FolderPolicy>(policy: Policy) => ({
    ...policy,
    ok: true as const,
    damagedFile: policies.damagedFile(),
  })
  return {
    'kelvo:getFolderPolicy': (_page, rootPath) =>
      envelope(() => answer(policies.get(rootPath ?? defaultFolder())), DEFAULT_POLICY),
    'kelvo:setFolderPolicy': (_page, rootPath, patch) =>
      envelope(() => {
        const refused = (error: string) => ({ ok: false as const, error })
        if (!canonicalRoot(rootPath)) {
          return { ...refused('a folder policy needs a folder'), ...DEFAULT_POLICY }
        }
        const { cloud, host } = record(patch)
        if (typeof host === 'string' && !FOLDER_POLICY_HOSTS.has(host)) {
          return { ...policies.get(rootPath), ...refused(`unknown host "${host.slice(0, 40)}"`) }
        }
        const clean: FolderPolicyPatch = {
          ...(typeof cloud === 'boolean' && { cloud }),
          ...(typeof host === 'string' && { host }),
        }
        const changed = policies.set(rootPath, clean)
        onChange()
        return answer(changed)
      }, DEFAULT_POLICY),
  }
}
