-- A migration of its own: the team's database may be without it.
alter table orrelin.tasks
  add column parent_task_id uuid references orrelin.tasks (id) on delete set null,
  add constraint own_parent check (parent_task_id <> id);
