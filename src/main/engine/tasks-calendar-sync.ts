import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { DEFAULT_TENANT } from '../../shared/tasks/types.ts'
import { resolveCoreRoot, siteConfig } from '../application/core/site-config.ts'
import { credentialsFolder } from '../application/storage/user-folders.ts'
import { openDatabase } from '../database/index.ts'
import { findDatabaseSettings } from '../database/settings.ts'
import { connectGoogle } from '../google/connect.ts'
import { calendarTarget, createCalendarSync } from '../tasks/tasks-calendar-sync.ts'
import { createSharedTaskStore } from '../tasks/tasks-db.ts'

/**
 * For scripts that bring a whole tenant's due tasks into the calendar. The app goes task by task, as
 * they change.
 */

const credentials = credentialsFolder()
const shipped = dirname(dirname(fileURLToPath(import.meta.url)))

const sync = createCalendarSync(
  () => connectGoogle('tasks', [resolveCoreRoot(), credentials]),
  createSharedTaskStore(
    openDatabase(() => findDatabaseSettings({ credentials, shipped })),
    () => siteConfig().assigneeNames,
  ),
  calendarTarget(),
)

export const syncDue = (tenant = DEFAULT_TENANT) => sync.syncDue(tenant)
