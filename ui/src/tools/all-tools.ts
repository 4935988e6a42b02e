import { type ToolModule, addTools } from './tool';

// The one file that knows every folder with a `tool.ts`, and that only the start imports.
const modules = import.meta.glob<ToolModule>(['./*/tool.ts', '../*/tool.ts', '!./tool.ts'], {
  eager: true,
});
addTools(Object.values(modules));
