# Creates one image for the server, the workers and the tools: docker build -t lumora .
# docs/containers.md explains how to run it.

FROM debian:13 AS build
# The number of compile jobs. By default, there is one per core.
ARG JOBS
WORKDIR /source
COPY . .
RUN ./dev build programs

# Copies the programs without their debug information, and lists the packages with the libraries that they use. Fails if
# a library belongs to no package.
RUN find build -maxdepth 1 -type f -executable -exec install -D -s -t /lumora {} + && \
    ldd /lumora/* | awk '$2 == "=>" {print "*/" $1}' | sort -u | xargs dpkg -S >/libraries && \
    cut -d : -f 1 /libraries | sort -u >/packages

# The checkout may be readable only for its owner, but the programs run as another user.
RUN cp -r configs includes /lumora && chmod -R a+rX /lumora


FROM debian:13
COPY --from=build /packages /packages
RUN apt-get update && \
    DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends \
      ca-certificates ffmpeg $(cat /packages) && \
    rm -rf /var/lib/apt/lists/*
COPY --from=build /lumora /lumora
# The version that the server reports in /_status.
ARG GIT_SHA=unknown
RUN echo "$GIT_SHA" >/GIT_SHA

WORKDIR /lumora
USER 1000:1000
ENV SERVER_ENVIRONMENT=production
CMD ["./lumora_web"]
