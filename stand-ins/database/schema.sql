-- What the app relies on in the team's database. The app itself never creates or alters it.
create schema orrelin;

create table orrelin.tenants (
  id uuid primary key default gen_random_uuid(),
  slug text not null unique,
  name text not null,
  kind text not null
);

create table orrelin.team_members (
  id text primary key default gen_random_uuid()::text,
  tenant_id uuid not null references orrelin.tenants (id) on delete cascade,
  name text not null,
  email text,
  role text,
  user_id text,
  created_at timestamptz not null default now()
);

create table orrelin.tasks (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null references orrelin.tenants (id) on delete cascade,
  title text not null,
  notes text not null default '',
  assignee_id text,
  assignee_name text,
  status text not null default 'open',
  priority text not null default 'med',
  due text,
  project text,
  tags text[] not null default '{}',
  source text not null default 'app',
  calendar_event_id text,
  created_by text,
  created_at timestamptz not null default clock_timestamp(),
  updated_at timestamptz not null default clock_timestamp(),
  completed_at timestamptz
);
create index on orrelin.tasks (tenant_id, status);

create function orrelin.advance_revision() returns trigger language plpgsql as $$
begin
  new.updated_at := greatest(clock_timestamp(), old.updated_at + interval '1 millisecond');
  return new;
end $$;
create trigger advance_revision before update on orrelin.tasks
  for each row execute function orrelin.advance_revision();

insert into orrelin.tenants (slug, name, kind) values
  ('orrelin', 'Orrelin', 'platform'),
  ('neighbour', 'Neighbour', 'client');
