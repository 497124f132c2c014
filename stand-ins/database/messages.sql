create table orrelin.messages (
  id uuid primary key,
  tenant_id uuid not null references orrelin.tenants (id) on delete cascade,
  room text not null,
  author_id text,
  author_name text not null,
  body text not null,
  created_at timestamptz not null default clock_timestamp()
);
create index on orrelin.messages (tenant_id, room, created_at);
alter table orrelin.messages enable row level security;

create function orrelin.tell_of_message() returns trigger language plpgsql as $$
begin
  perform pg_notify('orrelin_messages', json_build_object('room', new.room, 'id', new.id)::text);
  return new;
end $$;
create trigger tell_of_message after insert on orrelin.messages
  for each row execute function orrelin.tell_of_message();
