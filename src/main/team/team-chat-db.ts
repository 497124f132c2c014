import type { TeamChatMessage } from '../../shared/team/chat.ts'
import { errorMessage } from '../../shared/values.ts'
import { databaseFailure, TablesUnfit } from '../database/failures.ts'
import type { Database } from '../database/index.ts'
import type { TaskStore } from '../tasks/store.ts'
import { normalizeTeamChatRow } from './chat-messages.ts'

const COLUMNS = 'id, author_id, author_name, body, created_at'

interface TableShape {
  type: string
  references_tenants: boolean
  cascades: boolean
  is_guarded: boolean
}

/** The team's room in the shared database. Its table is made and migrated elsewhere. */
export function createTeamChatStore(
  database: Pick<Database, 'query'>,
  tasks: Pick<TaskStore, 'listTenants'>,
) {
  let verified: Promise<void> | undefined
  const tenantIds = new Map<string, string>()

  /** Asked again after a failure: the table may come, or the database, while the app runs. */
  function ensureSchema(): Promise<void> {
    verified ??= verifySchema(database).catch((error) => {
      verified = undefined
      // No message was refused here: a room whose table may not be read is as good as none.
      const isForbidden = databaseFailure(error) === 'refusal'
      throw isForbidden ? new TablesUnfit(errorMessage(error), { cause: error }) : error
    })
    return verified
  }

  async function tenantIdFor(slug: string): Promise<string> {
    const known = tenantIds.get(slug)
    if (known) return known
    const tenant = (await tasks.listTenants()).find((each) => each.slug === slug)
    if (!tenant) throw new TablesUnfit(`team-chat-db: unknown tenant: ${slug}`)
    tenantIds.set(slug, tenant.id)
    return tenant.id
  }

  return {
    /** The newest ones, the oldest of them first. */
    async listMessages(slug: string, room: string, limit: number): Promise<TeamChatMessage[]> {
      await ensureSchema()
      const rows = await database.query(
        `select ${COLUMNS} from orrelin.messages where tenant_id = $1 and room = $2
        order by created_at desc limit $3`,
        [await tenantIdFor(slug), room, limit],
      )
      return rows.map(normalizeTeamChatRow).reverse()
    },

    /** Posts a message once, also when it is called again with the same id. */
    async postMessage(
      slug: string,
      room: string,
      message: TeamChatMessage,
    ): Promise<TeamChatMessage> {
      const { id, author_id, author_name, body } = message
      await ensureSchema()
      const [posted] = await database.query(
        `insert into orrelin.messages (id, tenant_id, room, author_id, author_name, body)
        select $1::uuid, $2::uuid, $3, $4, $5, $6
        where not exists (select from orrelin.messages where id = $1::uuid)
        returning ${COLUMNS}`,
        [id, await tenantIdFor(slug), room, author_id, author_name, body],
      )
      return normalizeTeamChatRow(posted ?? message)
    },
  }
}

export type TeamChatStore = ReturnType<typeof createTeamChatStore>

async function verifySchema(database: Pick<Database, 'query'>): Promise<void> {
  const [table] = await database.query<TableShape>(
    `select format_type(tenant.atttypid, null) as type, messages.relrowsecurity as is_guarded,
      link.conrelid is not null as references_tenants, link.confdeltype = 'c' as cascades
    from pg_class as messages
    join pg_namespace as schema on schema.oid = messages.relnamespace
    join pg_attribute as tenant on tenant.attrelid = messages.oid and not tenant.attisdropped
    left join pg_constraint as link
      on link.conrelid = messages.oid and link.contype = 'f' and link.conkey = array[tenant.attnum]
      and link.confrelid = to_regclass('orrelin.tenants') and link.confkey = array[(
        select attnum from pg_attribute where attrelid = link.confrelid and attname = 'id'
      )]
    where schema.nspname = 'orrelin' and messages.relname = 'messages'
      and tenant.attname = 'tenant_id'
    order by cascades desc nulls last`,
  )
  const refuse = (reason: string) => new TablesUnfit(`team-chat-db: orrelin.messages${reason}`)
  if (!table) throw refuse(' is missing; apply the central migration')
  if (table.type !== 'uuid') {
    throw refuse('.tenant_id must be uuid; apply task-contract migration 0001')
  }
  if (!table.references_tenants) throw refuse(' tenant foreign key is missing')
  if (!table.cascades) throw refuse(' tenant foreign key must cascade on delete')
  if (!table.is_guarded) throw refuse(' RLS is not enabled')
  await database.query('select from orrelin.messages, orrelin.tenants limit 0')
}
