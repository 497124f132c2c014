import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { Host } from '../host/api.ts'
import { unbuiltChannels } from './application/handlers.ts'
import { startUp } from './application/startup.ts'
import { temporaryFolder } from './application/temporary-folder.ts'
import { composeApp } from './compose.ts'

test('every channel is answered for, but for the subsystems still to come', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.stubEnv('ORRELIN_OS_USER_DATA', temporaryFolder())
  vi.stubEnv('ORRELIN_CORE', '')
  const { handlers } = composeApp(startUp(join(temporaryFolder(), 'dist', 'main')), {} as Host)
  expect(unbuiltChannels(handlers)).toMatchInlineSnapshot(`
    [
      "kelvo:getConstellation",
      "kelvo:cliUsage",
      "kelvo:listTmuxWorkSessions",
      "kelvo:attachTmuxWorkSession",
      "kelvo:getFolderPolicy",
      "kelvo:setFolderPolicy",
      "kelvo:sessionTails",
      "kelvo:agentCensus",
      "kelvo:killAllOwned",
      "kelvo:agentChat",
      "kelvo:agentMemory",
      "kelvo:boardroomChat",
      "kelvo:startBoardroomDebate",
      "kelvo:getMind",
      "kelvo:getBoardroom",
      "kelvo:agentConsult",
      "kelvo:agentConsultStream",
      "kelvo:agentBuildSpec",
      "kelvo:agentBuildSpecCancel",
      "kelvo:launchAgentWork",
      "kelvo:spawnWorkerBrief",
      "chat:status",
      "chat:send",
      "chat:cancel",
      "kelvo:skillGovernance",
      "kelvo:agentAutomations",
      "kelvo:listAgentSkills",
      "kelvo:installAgentSkill",
      "kelvo:openInstalledSkill",
      "kelvo:openAgentSkillSource",
      "kelvo:saveSkillPersonalization",
      "kelvo:integrationStatus",
      "kelvo:readAgentOnboarding",
      "kelvo:saveAgentOnboarding",
      "kelvo:installAgentSkillToWorkspace",
      "kelvo:getSetupPrompt",
      "kelvo:launchSetupTerminal",
      "kelvo:launchSetupStream",
      "kelvo:cancelSetupStream",
      "kelvo:listAutomations",
      "kelvo:saveAutomation",
      "kelvo:deleteAutomation",
      "kelvo:setAutomationEnabled",
      "kelvo:importAutomations",
      "kelvo:getTasksCalendar",
      "kelvo:tasksList",
      "kelvo:taskAdd",
      "kelvo:taskUpdate",
      "kelvo:taskComplete",
      "kelvo:taskGet",
      "kelvo:tasksParentSupported",
      "kelvo:teamList",
      "kelvo:getTeamState",
      "chat:teamList",
      "chat:teamPost",
      "kelvo:mailStatus",
      "kelvo:mailList",
      "kelvo:mailThread",
      "kelvo:mailAction",
      "kelvo:mailSync",
      "kelvo:getSecurity",
      "kelvo:getRunnerRuns",
      "kelvo:getRunnerApprovals",
      "kelvo:getRunnerConnectors",
      "kelvo:decideRunnerApproval",
    ]
  `)
})
