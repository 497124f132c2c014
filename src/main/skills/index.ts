/*
 * Answers what pages ask about skills: listing, installing, opening, personalizing and comparing
 * them with the registry. Listing, installing and the comparison go through `ask`, by default to a
 * worker, while the smaller reads and writes run here. Ids from pages are turned into slugs before
 * they are used, and each answer passes through `envelope`. Installs are logged here, from the
 * list that the worker's answer brings along.
 */
import { join } from 'node:path'
import type { skillChannels } from '../../shared/channels/skills.ts'
import { text } from '../../shared/values.ts'
import type { App } from '../application/app.ts'
import { envelope, type HandlersOf } from '../application/handlers.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { createWorkerClient, startWorker } from '../application/programs/worker-client.ts'
import type { LogAction } from '../files/log-action.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { initWorkspace } from '../workspaces/layer.ts'
import { safeSlug } from '../workspaces/layer-folder.ts'
import { resolveUserWorkspace } from '../workspaces/user-workspace.ts'
import { countSkills } from './governance.ts'
import { openInstalledSkill, saveSkillPersonalization } from './installed-skills.ts'
import { agentSkillsRel, skillPlaces } from './places.ts'
import { openSkillSource } from './skill-source.ts'
import { SKILL_NOT_FOUND, type SkillTasks } from './tasks.ts'
import { installSkillToWorkspace } from './workspace-installs.ts'

/** Enough to read the skills of a Core of many gigabytes from a slow disk. */
const TIMEOUT_MS = 120_000

/**
 * `ask` may be given, as the tests do, to run the same tasks without a worker.
 */
interface Neighbours {
  workspaces: Pick<Workspaces, 'grantExternalRead' | 'findWorkspace' | 'assertAllowedPath'>
  logAction: LogAction
  /** Has skills read and installed in a thread of its own. */
  ask?: AskSkills
}

/**
 * Taken from the client itself, so that task names and arguments stay in step with `SkillTasks`.
 */
type AskSkills = ReturnType<typeof createSkillsClient>

/** The instructions that agents work by. Pages name them by their ids, never by a path. */
export function skillHandlers(
  { startup }: Pick<App, 'startup'>,
  { workspaces, logAction, ask = createSkillsClient(startup) }: Neighbours,
): HandlersOf<typeof skillChannels> {
  const places = skillPlaces(startup)

  /** Finds a skill, and answers all others of its agent too: a pack's members are among them. */
  async function findAgentSkill(agentId: unknown, skillId: unknown, notFound = SKILL_NOT_FOUND) {
    // The id is only compared with those in the catalog and never joined to a path here, so an
    // unknown one ends in the error below.
    const catalog = await ask('listAgentSkills', safeSlug(text(agentId)))
    const skill = catalog.find(({ id }) => id === safeSlug(text(skillId)))
    if (!skill) throw new Error(notFound)
    return { skill, catalog }
  }

  return {
    'kelvo:listAgentSkills': (_page, agentId) =>
      envelope(
        async () => {
          // `../wescot` becomes `wescot`, which differs from the text given, and is refused.
          // `Wescot` passes, since the comparison ignores case.
          const agent = safeSlug(text(agentId))
          // An id that `safeSlug` changes could name another agent's folder.
          if (!agent || agent !== text(agentId).toLowerCase()) {
            return { ok: false as const, error: 'Invalid agent id', agent, skills: [] }
          }
          return {
            ok: true as const,
            agent,
            sourceRoot: join(places.coreRoot, agentSkillsRel(agent)),
            installRoot: places.installRoot,
            skills: await ask('listAgentSkills', agent),
          }
        },
        { skills: [] },
      ),

    'kelvo:installAgentSkill': (_page, agentId, skillId) =>
      envelope(async () => {
        // The task answers with two things: what the page gets, and all that was really installed.
        const { answer, installed } = await ask(
          'installAgentSkill',
          safeSlug(text(agentId)),
          safeSlug(text(skillId)),
        )
        // Runs for a failed answer too. A pack that stops at its second member has still installed
        // the first, and that one belongs in the log.
        for (const { agent, id } of installed) {
          logAction({
            event: 'agent.skill_installed',
            label: 'Install agent skill',
            command: `install skill ${agent}/${id}`,
          })
        }
        return answer
      }),

    'kelvo:openInstalledSkill': (_page, agentId, skillId) =>
      envelope(() => ({ ok: true as const, ...openInstalledSkill(places, agentId, skillId) })),

    'kelvo:saveSkillPersonalization': (_page, agentId, skillId, content) =>
      envelope(() => ({
        ok: true as const,
        ...saveSkillPersonalization(places, agentId, skillId, content),
      })),

    'kelvo:openAgentSkillSource': (_page, agentId, skillId) =>
      envelope(async () => {
        // The error has words of its own here, in place of the usual `SKILL_NOT_FOUND`.
        const { skill } = await findAgentSkill(agentId, skillId, 'Skill source not found')
        return { ok: true as const, ...openSkillSource(places, workspaces, skill) }
      }),

    'kelvo:installAgentSkillToWorkspace': (_page, agentId, skillId, workspaceId) =>
      envelope(async () => {
        // The folder and the skill are both looked up before `initWorkspace`, so that an unknown
        // one ends the request before anything is set up in the folder.
        const { root, name } = resolveUserWorkspace(workspaces, workspaceId)
        const { skill, catalog } = await findAgentSkill(agentId, skillId)
        await initWorkspace(root, { name })
        // Gets the whole catalog, because the members of a pack have to be found in it.
        return installSkillToWorkspace(root, catalog, skill)
      }),

    'kelvo:skillGovernance': () =>
      envelope(() => ask('skillGovernance'), {
        registryPresent: false,
        overridesPresent: false,
        counts: countSkills([]),
        skills: [],
      }),
  }
}

function createSkillsClient(startup: StartUp) {
  // The start is passed as a function, which leaves it to the client when to call it. The worker
  // is handed its places, as it has no `startup` of its own to derive them from.
  return createWorkerClient<SkillTasks>(
    () =>
      startWorker(startup.MAIN_FOLDER, join('skills', 'skills-worker.js'), skillPlaces(startup)),
    { timeoutMs: TIMEOUT_MS },
  )
}
