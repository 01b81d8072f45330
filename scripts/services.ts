/*
 * Starts the local services from the command-line options, logs each answer they give, and prints
 * the environment lines that point the application at them.
 */
import { networkInterfaces } from "node:os";
import path from "node:path";
import { parseArgs } from "node:util";
import { startLocalServices } from "@retrovane/local-services";

const { values } = parseArgs({
  options: {
    folder: {
      default: path.join(path.dirname(import.meta.dirname), ".local-services"),
      type: "string",
    },
    host: { default: "127.0.0.1", type: "string" },
    port: { default: "4680", type: "string" },
  },
});
const services = await startLocalServices({
  ...values,
  // The port is given after the spread values, since there it is still text.
  onAnswer: ({ endpoint, request, status }) =>
    console.log(
      status,
      endpoint === "unknown" ? `${request.method} ${request.pathAndQuery}` : endpoint,
    ),
  port: Number(values.port),
}).catch((error) => {
  // Only a taken port gets advice; any other failure ends the program with its own error.
  if (error.code !== "EADDRINUSE") throw error;
  console.error(`Port ${values.port} is taken. Choose another: npm run services -- --port=4690`);
  process.exit(1);
});
console.log("The online services run. These lines in .env.local point the application at them:\n");
for (const [name, value] of Object.entries(services.environment)) {
  console.log(`${name}=${value.replace("//0.0.0.0", `//${findOwnAddress()}`)}`);
}
console.log();

function findOwnAddress(): string | undefined {
  const addresses = Object.values(networkInterfaces()).flatMap((entries) => entries ?? []);
  return addresses.find(({ family, internal }) => family === "IPv4" && !internal)?.address;
}
